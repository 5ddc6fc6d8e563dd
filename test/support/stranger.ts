// A socket that speaks the phones' protocol, without a phone.

import { io } from 'socket.io-client'
import type { Socket } from 'socket.io-client'

/** Resolves once the cloud has a session for it. */
export async function connectStranger(origin: string): Promise<Socket> {
  const socket = io(origin, { forceNew: true, reconnection: false, transports: ['websocket'] })
  await new Promise<void>((resolve) => {
    socket.on('sync', ({ cnt }: { cnt: { id: string } }) => cnt.id === 'connected' && resolve())
    socket.on('connect', () => {
      socket.emit('sync', { cnt: { id: 'connect', params: { connectOptions: {} } } })
    })
  })
  return socket
}
