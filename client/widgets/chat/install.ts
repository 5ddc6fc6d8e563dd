/*
 * Makes the chat known to a client by joining its shared description with its class.
 */
import '../kit/shared'
import { chatWidgets } from '../../../common/widgets/chat'
import type { Client } from '../../widget'
import { registerRows } from '../kit/tableWidgets'
import { ChatView } from './chatView'

export function installChat(client: Client): void {
  registerRows(client, chatWidgets, { ChatView })
}
