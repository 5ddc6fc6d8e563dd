// The phone's socket to the cloud. It reports its end exactly once, whatever happens. The socket library itself reports
// nothing when a socket is closed before it was connected.

import { io } from 'socket.io-client'
import type { Socket } from 'socket.io-client'
import { systemClock } from '../../../common/clock'
import { MOST_PHONE_BYTES } from '../../../common/hostProtocol'
import type { SyncEnvelope } from '../../../common/hostProtocol'
import { nextTurn } from '../../../common/turns'
import type { SyncPorts } from '../sync'
import { earlyTransport } from './earlySocket'
import { onAnswer, onNetworkReturn } from './networkReturn'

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
  /** What goes out once the socket is connected. */
  const waiting: PhoneEnvelope[] = []
  let socket = open(early)
  let ended = false
  const stopWatch = onNetworkReturn(address, () => {
    release(socket)
    socket = open()
    for (const envelope of waiting) socket.emit('sync', envelope)
  })

  // The library only limits the first half of an attempt.
  const timer = setTimeout(() => end({ reason: 'timeout' }), timeout)

  function open(transport?: typeof early): Socket {
    const transports = transport ? [transport] : ['websocket']
    const made = io(address, { forceNew: true, reconnection: false, timeout, transports })
    made.on('connect', () => {
      clearTimeout(timer)
      stopWatch()
      waiting.length = 0
      events.onUp()
    })
    made.on('sync', (envelope: SyncEnvelope) => events.onEnvelope(envelope))
    made.on('disconnect', () => end({ reason: 'closed' }))
    made.on('connect_error', (error) =>
      end(error.message === 'timeout' ? { reason: 'timeout' } : { reason: 'error', error }),
    )
    return made
  }

  function end(how: SocketEnd): void {
    if (ended) return
    ended = true
    clearTimeout(timer)
    stopWatch()
    release(socket)
    nextTurn(() => events.onEnd(how))
  }

  return {
    send(envelope) {
      if (!socket.connected) waiting.push(envelope)
      socket.emit('sync', envelope)
    },
    close: () => end({ reason: 'closed' }),
  }
}

function release(socket: Socket): void {
  socket.off()
  socket.close()
  // The library leaves a connection that is still being made to its fate. Browsers wait for its end before they make
  // another one to the same server.
  socket.io.engine?.transport?.close()
}

/** What a phone's channel uses. Only phones load this, because the cloud needs no socket library for its own end. */
export const PHONE_PORTS: SyncPorts = {
  openSocket: openPhoneSocket,
  mostBytes: MOST_PHONE_BYTES,
  clock: systemClock,
  onAnswer,
}
