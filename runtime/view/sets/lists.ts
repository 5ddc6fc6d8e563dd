import { listWidgets } from '../../../common/widgets/lists'
import type { Reordered } from '../../../common/widgets/lists'
import { widgetOfSet } from '../description'
import { designWith } from '../design'
import { place } from '../elementTree'
import { RemElem } from '../remElem'
import { fromRows } from '../widgets/fromRows'
import { widgetSet } from './widgetSet'

export const { indexScrollbar, scrollContainer } = widgetSet(listWidgets)

class ListSorter extends fromRows(listWidgets).ListSorter {
  /** The row moves here, too, so that the app stores the order that its user sees. */
  override fire(name: string, content?: unknown): unknown {
    const row = this.parent
    if (name === 'onReorder' && row instanceof RemElem && row.parent) {
      const { newIndex, nextElementID } = (content ?? {}) as Reordered
      // In a long list the numbers of the rows decide.
      if (row.rownum === undefined) place(row.parent, row, nextElementID)
      row.dataRow?.followElement(row, newIndex)
    }
    return super.fire(name, content)
  }
}

export const listSorter = designWith<ListSorter>({ class: 'ListSorter', [widgetOfSet]: ListSorter })
