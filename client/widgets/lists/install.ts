// What lists have beside their rows.

import '../kit/shared'
import { listWidgets } from '../../../common/widgets/lists'
import type { Client } from '../../widget'
import { addSheet } from '../../browser/sheet'
import { registerRows } from '../kit/tableWidgets'
import { IndexScrollbar } from './indexScrollbar'
import { ListSorter } from './listSorter'
import { ScrollContainer } from './scrollContainer'
import css from './lists.scss?inline'

/**
 * Adds the style sheet, then registers the widgets of the table, handing over the three classes
 * that have code of their own for what the user does with them.
 */
export function installLists(client: Client): void {
  addSheet(css)
  registerRows(client, listWidgets, { IndexScrollbar, ListSorter, ScrollContainer })
}
