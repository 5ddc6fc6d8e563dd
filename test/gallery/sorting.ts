/*
 * Shows an index from A to T that starts at C, and three rows with a handle for sorting.
 */
import { box, screenOf } from '../../runtime'
import { indexScrollbar, listSorter } from '../../runtime/view/sets/lists'
import { samplePage } from './sample'

/**
 * 'space-between' pushes the text to one end and the handle to the other.
 */
const row = (text: string) =>
  box({
    style: { display: 'flex', alignItems: 'center', justifyContent: 'space-between' },
    children: { text: box({ text }), handle: listSorter() },
  })

export class Sorting extends screenOf('Sorting', {
  page: samplePage('Ordine e indice', {
    index: indexScrollbar({ list: '#', minValue: 'A', maxValue: 'T', value: 'C' }),
    rows: box({ children: { first: row('Pane'), second: row('Latte'), third: row('Uova') } }),
  }),
}) {}
