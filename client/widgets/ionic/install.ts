// Installs the mobile widgets, of which the app's screens are made.

import { mobileWidgets, rareWidgets } from '../../../common/widgetTable'
import type { Client } from '../../widget'
import { backRoadOf } from '../kit/back'
import type { HistoryEntry } from '../kit/back'
import { followKeyboard } from '../kit/keyboard'
import { watchPresses } from '../kit/press'
import { registerRows } from '../kit/tableWidgets'
import { IonAutoComplete } from './autoComplete'
import { IonButton } from './button'
import { IonContent } from './content'
import { IonDateTime } from './dateTime/dateTime'
import { IonGrid } from './grid'
import { IonIcon } from './icon'
import { IonInput } from './input'
import { IonItem } from './item'
import { IonList } from './list'
import { IonMenu } from './menu'
import { IonPage } from './page'
import { IonAvatar, IonThumbnail } from './picture'
import { IonSplitPane } from './splitPane'
import { IonModal } from './modal'
import { IonNavBar } from './navBar'
import { IonNavController } from './navController'
import { IonSearchbar } from './searchbar'
import { IonSelect } from './select'
import { IonSpinner } from './spinner'
import { followTheme } from './theme'
import { installPopups } from './popups/popups'
import { IonCheckbox, IonRadio, IonToggle } from './switches'
import { IonText } from './text'
import { IonTitle } from './title'
import { IonToolbar } from './toolbar'

const classes = {
  IonAutoComplete,
  IonAvatar,
  IonButton,
  IonCheckbox,
  IonContent,
  IonDateTime,
  IonGrid,
  IonIcon,
  IonInput,
  IonItem,
  IonList,
  IonMenu,
  IonPage,
  IonSplitPane,
  IonThumbnail,
  IonModal,
  IonNavBar,
  IonNavController,
  IonRadio,
  IonSearchbar,
  IonSelect,
  IonSpinner,
  IonText,
  IonTitle,
  IonToggle,
  IonToolbar,
}

export function installMobileWidgets(client: Client): void {
  // This must listen to steps back before the renderer does.
  const road = backRoadOf(client)
  client.mainFrame.commands.set('historyPush', (_frame, entry) => road.addStep(entry as HistoryEntry))
  watchPresses(client)
  installPopups(client)
  followTheme(client)
  followKeyboard(client)
  client.dialogClass = 'IonModal'
  registerRows(client, mobileWidgets)
  for (const [name, widget] of Object.entries(classes)) client.widgets.register(name, widget)
  client.widgets.registerLater(Object.keys(rareWidgets), () =>
    import('./rare').then(({ installRareWidgets }) => installRareWidgets),
  )
}
