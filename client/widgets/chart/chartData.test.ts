/*
 * Checks how rows become the series of a chart, and how a tapped point leads back to its row.
 * Plain arrays are enough for this, except where a change must first go through Rows.
 */
import { expect, test } from 'vitest'
import { Rows } from '../kit/rows'
import { dataOf, rowAt } from './chartData'

test('each column after the first is a series', () => {
  const columns = ['Mese', 'Pizze', 'Gelati']
  const rows = [
    ['Gen', 3, 1],
    ['Feb', 5, null],
  ]
  expect(dataOf('bar', { columns, rows })).toEqual({
    labels: ['Gen', 'Feb'],
    datasets: [
      { label: 'Pizze', data: [3, 5] },
      { label: 'Gelati', data: [1, null] },
    ],
  })
})

test('a single value is one of the last series, and a short first row misses its last values', () => {
  const rows = new Rows()
  rows.take({ columns: ['Mese', 'Pizze', 'Gelati'], data: [['Gen', 3, 1], ['Feb']] })
  rows.take({ data: ['Mar', 6, 2] })
  // This row came as one value, so it is filled from its start: [4] becomes ['', '', 4] and lands
  // in Gelati. ['Feb'] came with the list and keeps its label.
  rows.take({ pos: 0, data: [4] })
  expect(dataOf('bar', rows)).toEqual({
    labels: ['', 'Feb', 'Mar'],
    datasets: [
      { label: 'Pizze', data: [null, null, 6] },
      { label: 'Gelati', data: [4, null, 2] },
    ],
  })
})

test('points stand in their groups, and a tap on one finds its row', () => {
  const rows = [
    [1, 2, 3],
    [4, 5, 6, 2],
    [7, 8, 9],
  ]
  // Group 1 has no rows but keeps an empty series, so that a series' place equals its group.
  expect(dataOf('bubble', { columns: [], rows }).datasets.map(({ data }) => data)).toEqual([
    [
      { x: 1, y: 2, r: 3 },
      { x: 7, y: 8, r: 9 },
    ],
    [],
    [{ x: 4, y: 5, r: 6 }],
  ])
  expect(rowAt('bubble', rows, 0, 1)).toBe(2)
  expect(rowAt('bubble', rows, 2, 0)).toBe(1)
  expect(rowAt('pie', rows, 0, 1)).toBe(1)
})
