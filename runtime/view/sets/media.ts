/*
 * Takes the one design function `video` from the table of media widgets.
 */
import { mediaWidgets } from '../../../common/widgets/media'
import { widgetSet } from './widgetSet'

export const { video } = widgetSet(mediaWidgets)
