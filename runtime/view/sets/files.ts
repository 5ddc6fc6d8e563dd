/*
 * Builds the file widgets from their common table and exports `dropZone` from the result.
 */
import { fileWidgets } from '../../../common/widgets/files'
import { widgetSet } from './widgetSet'

export const { dropZone } = widgetSet(fileWidgets)
