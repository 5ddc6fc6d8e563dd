/*
 * Builds the chat set from the common table and passes on `chatView` under its own key.
 */
import { chatWidgets } from '../../../common/widgets/chat'
import { widgetSet } from './widgetSet'

export const { chatView } = widgetSet(chatWidgets)
