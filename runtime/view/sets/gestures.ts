/*
 * Builds the gesture set from its common table and exports `interactable` under the table's own
 * key.
 */
import { gestureWidgets } from '../../../common/widgets/gestures'
import { widgetSet } from './widgetSet'

export const { interactable } = widgetSet(gestureWidgets)
