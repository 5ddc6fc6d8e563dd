/*
 * Checks which series styled() gives a colour, by comparing the backgrounds of two series under
 * various options.
 */
import { expect, test } from 'vitest'
import { styled } from './library'

const [blue, pink] = ['rgba(54, 162, 235, 0.5)', 'rgba(255, 99, 132, 0.5)']

// A series' own colour stays, and the other gets the default of its place, pink for the second. A
// line with a border colour needs no background.
test.each<[string, object, unknown[]]>([
  ['bar', { datasets: [{ backgroundColor: 'red' }] }, ['red', pink]],
  ['line', { datasets: [{}, { borderColor: 'red' }] }, [blue, undefined]],
  // The library gives all of them colours.
  ['bar', { datasets: [{ label: 'Pizze' }] }, [undefined, undefined]],
  ['bar', { datasets: [{ backgroundColor: 'red' }], elements: {} }, ['red', undefined]],
])('the series of a %s with %j have the colours %j', (type, options, colours) => {
  const { datasets } = styled(type, { datasets: [{ data: [1] }, { data: [2] }] }, options)
  expect(datasets.map(({ backgroundColor }) => backgroundColor)).toEqual(colours)
})
