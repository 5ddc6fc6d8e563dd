// Calls between people who share a session.

import '../kit/shared'
import { callWidgets } from '../../../common/widgets/calls'
import type { Client } from '../../widget'
import { addSheet } from '../../browser/sheet'
import { registerRows } from '../kit/tableWidgets'
import css from './calls.scss?inline'
import { CallPopup } from './popup'
import { WebRTC } from './webRtc'

export function installCalls(client: Client): void {
  addSheet(css)
  // One popup serves the whole client. Making it only creates its empty nodes and keeps the
  // client, so no call exists before its open().
  client.sharedCall = new CallPopup(client)
  registerRows(client, callWidgets, { WebRTC })
}
