// The mobile widgets: the screens of the app are made of them.

import { mobileWidgets } from '../../../common/widgetTable'
import type { Client } from '../../widget'
import { watchPresses } from '../kit/press'
import { registerRows } from '../kit/tableWidgets'
import { IonButton } from './button'
import { IonContent } from './content'
import { IonIcon } from './icon'
import { IonItem } from './item'
import { IonList } from './list'
import { IonMenu } from './menu'
import { IonPage } from './page'
import { IonAvatar, IonThumbnail } from './picture'
import { IonSplitPane } from './splitPane'
import { IonTitle } from './title'
import { IonToolbar } from './toolbar'

const classes = {
  IonAvatar,
  IonButton,
  IonContent,
  IonIcon,
  IonItem,
  IonList,
  IonMenu,
  IonPage,
  IonSplitPane,
  IonThumbnail,
  IonTitle,
  IonToolbar,
}

export function installMobileWidgets(client: Client): void {
  watchPresses(client)
  registerRows(client, mobileWidgets)
  for (const [name, widget] of Object.entries(classes)) client.widgets.register(name, widget)
}
