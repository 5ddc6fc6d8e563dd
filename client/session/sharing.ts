// Several people in one session. The first one owns it, and the others are guests. The session tells each renderer its
// role. Some pages also have a call between these people.

import type { ClientSettings } from '../../common/screens'
import { webAddress } from '../browser/addresses'
import type { Client } from '../client'
import type { MainFrame } from '../mainFrame'
import { nodeById } from '../element/nodes'

interface RoleMessage {
  client: 'owner' | 'guest'
  settings?: Partial<ClientSettings>
}

export const sharingCommands = {
  setClientProperties,
  callOwner: ({ client }: MainFrame, peerId: string) => callOwner(client, peerId),
  restoreCall: ({ client }: MainFrame) => client.sharedCall?.restore(client.clientType),
  closeOwnerRtc({ client }: MainFrame) {
    if (client.clientType === 'owner') client.sharedCall?.end()
  },
  closeGuest({ client }: MainFrame) {
    client.sharedCall?.end()
    if (client.clientType === 'guest' && webAddress(client.exitUrl)) location.assign(client.exitUrl)
  },
  setWebRTCProperties({ client }: MainFrame, { parent }: { parent?: string }) {
    const node = parent ? nodeById(client, parent) : null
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
  const stream = (role === 'guest' ? settings.guestStream : settings.ownerStream) ?? ''
  const sending = { sendVideo: stream.includes('v'), sendAudio: stream.includes('a') }
  if (!sending.sendVideo && !sending.sendAudio) return
  client.sharedCall?.open(sending, settings.webRTCsettings)
  if (settings.ownerPeerId) callOwner(client, settings.ownerPeerId)
}

function callOwner({ clientType, sharedCall }: Client, peerId: string): void {
  if (clientType !== 'owner') sharedCall?.call(peerId)
}
