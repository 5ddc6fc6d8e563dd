// Installs the mobile widgets, of which the app's screens are made.

import { mobileWidgets, rareWidgets } from '../../../common/widgetTable'
import type { Client } from '../../widget'
import { backRoadOf } from '../kit/back'
import type { HistoryEntry } from '../kit/back'
import { followKeyboard } from '../kit/keyboard'
import { watchPresses } from '../kit/press'
import { registerRows } from '../kit/tableWidgets'
import { followTheme } from './theme'
import * as widgets from './widgets'
import { installPopups } from './popups/popups'

/**
 * Prepares a client for the mobile screens: it sets up steps back, presses, popups, theme and
 * keyboard, then registers the widgets. The common ones are ready at once, the rare ones by name
 * only.
 */
export function installMobileWidgets(client: Client): void {
  // This must listen to steps back before the renderer does.
  const road = backRoadOf(client)
  client.mainFrame.commands.set('historyPush', (_frame, entry) => {
    road.addStep(entry as HistoryEntry)
    road.hasNewStep = true
  })
  watchPresses(client)
  installPopups(client)
  followTheme(client)
  followKeyboard(client)
  client.dialogClass = 'IonModal'
  registerRows(client, mobileWidgets, widgets)
  // The import runs only when the loader is called, which keeps this code out of the first load.
  // IonAutoComplete is named separately because it is no row of the table.
  client.widgets.registerLater(['IonAutoComplete', ...Object.keys(rareWidgets)], () =>
    import('./rare').then(({ installRareWidgets }) => installRareWidgets),
  )
}
