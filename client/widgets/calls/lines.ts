// The calls of a page, by their ids. What other renderers of the session say reaches the call that it is for.

import type { CallSignal, PeerId } from '../../../common/calls'
import type { Client } from '../../widget'

type Hear = (signal: CallSignal) => void

const lines = new WeakMap<Client, Map<PeerId, Hear>>()

function linesOf(client: Client): Map<PeerId, Hear> {
  const known = lines.get(client) ?? new Map<PeerId, Hear>()
  lines.set(client, known)
  return known
}

export function openLine(client: Client, id: string, hear: Hear): PeerId {
  const peerId = `${client.id}/${id}`
  linesOf(client).set(peerId, hear)
  return peerId
}

export function closeLine(client: Client, peerId: PeerId): void {
  linesOf(client).delete(peerId)
}

export function passOn(client: Client, signal: CallSignal): void {
  linesOf(client).get(signal.to)?.(signal)
}

export function say(client: Client, content: CallSignal): void {
  client.mainFrame.sendEvents([{ id: 'callSignal', content }])
}
