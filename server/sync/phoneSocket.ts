// The phone's socket to the cloud. Whatever happens to it, its end is reported exactly once: the socket client itself
// says nothing of a socket that is closed before it was up.

import { io } from 'socket.io-client'
import type { SyncEnvelope } from '../../common/hostProtocol'
import { nextTurn } from '../../common/turns'

export type SocketEnd =
  /** It never came up. */
  { reason: 'error'; error: Error } | { reason: 'timeout' } | { reason: 'closed' }

export interface SocketEvents {
  /** The transport is up; nothing has been answered yet. */
  onUp(): void
  onEnvelope(envelope: SyncEnvelope): void
  onEnd(end: SocketEnd): void
}

export interface PhoneSocket {
  send(envelope: PhoneEnvelope): void
  close(): void
}

/** The cloud's session is known by the socket; what the phone says of it is for older servers. */
export type PhoneEnvelope = Omit<SyncEnvelope, 'sid' | 'request'> & { sid: Partial<SyncEnvelope['sid']> }

export type OpenSocket = (address: string, timeout: number, events: SocketEvents) => PhoneSocket

export const openPhoneSocket: OpenSocket = (address, timeout, events) => {
  const socket = io(address, { forceNew: true, reconnection: false, timeout, transports: ['websocket'] })
  let ended = false
  const end = (how: SocketEnd): void => {
    if (ended) return
    ended = true
    socket.off()
    socket.close()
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
