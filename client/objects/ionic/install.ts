// The mobile widgets: the screens of the app are made of them.

import { mobileWidgets } from '../../../common/widgetTable'
import type { Client } from '../../widget'
import { watchPresses } from '../kit/press'
import { registerRows } from '../kit/tableWidgets'
import { IonButton } from './button'
import { IonContent } from './content'
import { IonPage } from './page'
import { IonTitle } from './title'
import { IonToolbar } from './toolbar'

const classes = { IonButton, IonContent, IonPage, IonTitle, IonToolbar }

export function installMobileWidgets(client: Client): void {
  watchPresses(client)
  registerRows(client, mobileWidgets)
  for (const [name, widget] of Object.entries(classes)) client.widgets.register(name, widget)
}
