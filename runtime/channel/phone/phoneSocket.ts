// The phone's socket to the cloud. It reports its end exactly once, whatever happens. The socket library itself reports
// nothing when a socket is closed before it was connected.

import { io } from 'socket.io-client'
import type { SyncEnvelope } from '../../../common/hostProtocol'
import { nextTurn } from '../../../common/turns'
import { systemClock } from '../clock'
import type { SyncPorts } from '../sync'
import { earlyTransport } from './earlySocket'

export type SocketEnd =
  /** The ways in which a socket ends that was never connected. */
  { reason: 'error'; error: Error } | { reason: 'timeout' } | { reason: 'closed' }

export interface SocketEvents {
  /** The socket is connected. The cloud hasn't answered yet. */
  onUp(): void
  onEnvelope(envelope: SyncEnvelope): void
  onEnd(end: SocketEnd): void
}

export interface PhoneSocket {
  send(envelope: PhoneEnvelope): void
  close(): void
}

/** The cloud finds the phone's session by the socket. What the phone writes about it is only for older servers. */
export type PhoneEnvelope = Omit<SyncEnvelope, 'sid' | 'request'> & { sid: Partial<SyncEnvelope['sid']> }

export type OpenSocket = (address: string, timeout: number, events: SocketEvents) => PhoneSocket

export const openPhoneSocket: OpenSocket = (address, timeout, events) => {
  const early = earlyTransport(address)
  const transports = early ? [early] : ['websocket']
  const socket = io(address, { forceNew: true, reconnection: false, timeout, transports })
  let ended = false
  const end = (how: SocketEnd): void => {
    if (ended) return
    ended = true
    socket.off()
    socket.close()
    // The library leaves a connection that is still being made to its fate. Browsers wait for its end before they make
    // another one to the same server.
    socket.io.engine?.transport?.close()
    nextTurn(() => events.onEnd(how))
  }
  socket.on('connect', () => events.onUp())
  socket.on('sync', (envelope: SyncEnvelope) => events.onEnvelope(envelope))
  socket.on('disconnect', () => end({ reason: 'closed' }))
  socket.on('connect_error', (error) =>
    end(error.message === 'timeout' ? { reason: 'timeout' } : { reason: 'error', error }),
  )
  return {
    send: (envelope) => void socket.emit('sync', envelope),
    close: () => end({ reason: 'closed' }),
  }
}

/** What a phone's channel uses. Only phones load this, because the cloud needs no socket library for its own end. */
export const PHONE_PORTS: SyncPorts = { openSocket: openPhoneSocket, clock: systemClock }
