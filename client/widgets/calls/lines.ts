// The calls of a page, by their ids. What the other side says reaches the call that it is for.

import type { CallLine, CallSignal, PeerId } from '../../../common/calls'
import { generateUID36 } from '../../../common/ids'
import type { Client } from '../../widget'

type Hear = (signal: CallSignal) => void

/**
 * Keyed weakly by client, so that the callbacks of a client that is gone can be collected together
 * with it.
 */
const lines = new WeakMap<Client, Map<PeerId, Hear>>()

function linesOf(client: Client): Map<PeerId, Hear> {
  const known = lines.get(client) ?? new Map<PeerId, Hear>()
  lines.set(client, known)
  return known
}

export function openLine(client: Client, hear: Hear): PeerId {
  // The callback is stored before the id is told, so that a signal sent in answer already finds
  // it.
  const peerId = generateUID36()
  linesOf(client).set(peerId, hear)
  tellLine(client, { peerId })
  return peerId
}

export function closeLine(client: Client, peerId: PeerId): void {
  linesOf(client).delete(peerId)
  tellLine(client, { peerId, isClosed: true })
}

export function tellLine(client: Client, content: CallLine): void {
  client.mainFrame.sendEvents([{ id: 'callLine', content }])
}

export function passOn(client: Client, signal: CallSignal): void {
  // A signal for an id without an open line is dropped silently, as happens once closeLine() has
  // deleted the entry.
  linesOf(client).get(signal.to)?.(signal)
}

export function say(client: Client, content: CallSignal): void {
  client.mainFrame.sendEvents([{ id: 'callSignal', content }])
}
