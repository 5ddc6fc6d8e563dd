// Installs the mobile widgets that few apps need.

import '../kit/shared'
import type { Client } from '../../widget'
import { IonRange } from './range'
import { IonSegment, IonSegmentButton } from './segment'
import { IonSwipe } from './swipe'
import { IonTab, IonTabs } from './tabs'

const classes = { IonRange, IonSegment, IonSegmentButton, IonSwipe, IonTab, IonTabs }

export function installRareWidgets({ widgets }: Client): void {
  for (const [name, widget] of Object.entries(classes)) widgets.register(name, widget)
}
