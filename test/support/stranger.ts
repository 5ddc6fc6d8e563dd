// A socket that speaks the phones' protocol, without a phone.

import { io } from 'socket.io-client'
import type { Socket } from 'socket.io-client'

/** Resolves once the cloud has a session for it. A busy one cuts off those who have waited long, and they come back. */
export async function connectStranger(origin: string): Promise<Socket> {
  for (;;) {
    const socket = io(origin, { forceNew: true, reconnection: false, transports: ['websocket'] })
    const isConnected = await new Promise<boolean>((resolve) => {
      socket.on('sync', ({ cnt }: { cnt: { id: string } }) => cnt.id === 'connected' && resolve(true))
      socket.on('connect', () => {
        socket.emit('sync', { cnt: { id: 'connect', params: { connectOptions: {} } } })
      })
      for (const end of ['connect_error', 'disconnect']) socket.on(end, () => resolve(false))
    })
    if (isConnected) return socket
  }
}
