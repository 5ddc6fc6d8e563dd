// The mobile widgets by the names that descriptions use.

import { mobileWidgets } from '../../../../common/widgetTable'
import { fromRows } from '../fromRows'
import { IonButton } from './button'

export { IonButton }

export const mobileClasses = { ...fromRows(mobileWidgets), IonButton }
