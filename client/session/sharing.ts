// Several people in one session. The first one owns it, and the others are guests. The session tells each renderer its
// role. Some pages also have a call between these people.

import type { CallSignal } from '../../common/calls'
import type { ClientSettings } from '../../common/screens'
import type { Client } from '../client'
import type { MainFrame } from '../mainFrame'
import type { SharedCall } from '../ports'
import { Element } from '../element/element'
import { nodeById } from '../element/nodes'
import { leaveSession } from './termination'

interface RoleMessage {
  client: 'owner' | 'guest'
  settings?: Partial<ClientSettings>
}

export const sharingCommands = {
  setClientProperties,
  callOwner: ({ client }: MainFrame, peerId: string) => callOwner(client, peerId),
  callSignal: ({ client }: MainFrame, signal: CallSignal) => client.sharedCall?.hear(signal),
  restoreCall: ({ client }: MainFrame) => client.sharedCall?.restore(client.clientType),
  closeOwnerRtc({ client }: MainFrame) {
    if (client.clientType === 'owner') client.sharedCall?.end()
  },
  closeGuest({ client }: MainFrame) {
    client.sharedCall?.end()
    if (client.clientType === 'guest') leaveSession(client)
  },
  setWebRTCProperties({ client }: MainFrame, settings: { parent?: string } | null) {
    const node = settings?.parent ? nodeById(client, settings.parent) : null
    if (node) client.sharedCall?.moveTo(node)
  },
  setPhDevice({ client }: MainFrame, { device }: { device?: string }) {
    client.phDeviceConnected = device ?? ''
  },
}

/** A renderer only takes a role when it has none: all are told the owner's role, and a guest must keep his. */
function setClientProperties({ client }: MainFrame, { client: role, settings = {} }: RoleMessage): void {
  if (client.clientType) return
  client.clientType = role
  if (role === 'guest') client.clientRole = settings.clientRole
  for (const object of client.eleMap.values()) if (object instanceof Element) object.onShared()
  const stream = (role === 'guest' ? settings.guestStream : settings.ownerStream) ?? ''
  const sending = { sendVideo: stream.includes('v'), sendAudio: stream.includes('a') }
  if (!sending.sendVideo && !sending.sendAudio) return
  withCall(client, (call) => call.open(sending, settings.webRTCsettings))
  if (settings.ownerPeerId) callOwner(client, settings.ownerPeerId)
}

function callOwner(client: Client, peerId: string): void {
  if (client.clientType === 'guest') withCall(client, (call) => call.call(peerId))
}

const loading = new WeakMap<Client, Promise<void>>()

/** Most sessions have no call, so its script comes with the first one. */
function withCall(client: Client, use: (call: SharedCall) => void): void {
  if (!client.sharedCall && !client.widgets.isMissing('WebRTC')) return
  const loaded = loading.get(client) ?? client.widgets.load(client, 'WebRTC')
  loading.set(client, loaded)
  loaded.then(() => client.sharedCall && use(client.sharedCall)).catch(reportError)
}
