// The mobile widgets by the names that descriptions use.

import { mobileWidgets } from '../../../../common/widgetTable'
import { fromRows } from '../fromRows'
import { IonButton } from './button'
import { IonList } from './list'

export { IonButton, IonList }

export const mobileClasses = { ...fromRows(mobileWidgets), IonButton, IonList }
