// Installs the mobile widgets with which the app doesn't begin.

import '../kit/shared'
import { rareWidgets } from '../../../common/widgetTable'
import type { Client } from '../../widget'
import { registerRows } from '../kit/tableWidgets'
import { IonAutoComplete } from './autoComplete'
import { registerOtherNames } from './otherNames'
import { IonRange } from './range'
import { IonSegment, IonSegmentButton } from './segment'
import { IonSwipe } from './swipe'
import { IonTab, IonTabs } from './tabs'

/**
 * Every class handed over here is written in shorthand, so its key is its imported name.
 */
export function installRareWidgets(client: Client): void {
  // Renaming one of these imports would also rename its key, which has to go on matching the names
  // in `rareWidgets`.
  registerRows(client, rareWidgets, {
    IonAutoComplete,
    IonRange,
    IonSegment,
    IonSegmentButton,
    IonSwipe,
    IonTab,
    IonTabs,
  })
  registerOtherNames(client)
}
