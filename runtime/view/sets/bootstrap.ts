/*
 * Builds the Bootstrap widgets from their common table and exports the set whole, as one object.
 */
import { bootstrapWidgets } from '../../../common/widgets/bootstrap'
import { widgetSet } from './widgetSet'

export const bootstrap = widgetSet(bootstrapWidgets, 'BS')
