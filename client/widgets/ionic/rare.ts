// Installs the mobile widgets that few apps need.

import '../kit/shared'
import { rareWidgets } from '../../../common/widgetTable'
import type { Client } from '../../widget'
import { registerRows } from '../kit/tableWidgets'
import { registerOtherNames } from './otherNames'
import { IonRange } from './range'
import { IonSegment, IonSegmentButton } from './segment'
import { IonSwipe } from './swipe'
import { IonTab, IonTabs } from './tabs'

export function installRareWidgets(client: Client): void {
  registerRows(client, rareWidgets, { IonRange, IonSegment, IonSegmentButton, IonSwipe, IonTab, IonTabs })
  registerOtherNames(client)
}
