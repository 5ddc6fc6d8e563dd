/*
 * Adds the panels' style sheet to the page and registers the four widget classes with the client,
 * together with the table that describes them.
 */
import '../kit/shared'
import { panelWidgets } from '../../../common/widgets/panels'
import type { Client } from '../../widget'
import { addSheet } from '../../browser/sheet'
import { registerRows } from '../kit/tableWidgets'
import { AppBanner } from './appBanner'
import { MenuItem, MenuList } from './menuList'
import css from './panels.scss?inline'
import { SplitView } from './splitView'

export function installPanels(client: Client): void {
  addSheet(css)
  registerRows(client, panelWidgets, { AppBanner, MenuItem, MenuList, SplitView })
}
