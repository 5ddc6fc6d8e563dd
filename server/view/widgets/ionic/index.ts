// The mobile widgets by the names that descriptions use.

import { mobileWidgets } from '../../../../common/widgetTable'
import { fromRows } from '../fromRows'
import { IonButton } from './button'
import { IonList } from './list'
import { IonMenu, IonSplitPane } from './menu'

export { IonButton, IonList, IonMenu, IonSplitPane }

export const mobileClasses = { ...fromRows(mobileWidgets), IonButton, IonList, IonMenu, IonSplitPane }
