// Stands between a browser and the server, and delays or cuts its connections as a bad network does.

import { connect, createServer } from 'node:net'
import type { AddressInfo, Socket } from 'node:net'

export interface Relay {
  port: number
  /** Breaks the present connections; `isHit` can choose among them. New ones are still possible. */
  cut(isHit?: () => boolean): void
  /** From now on nothing passes over the present connections, which stay open. `all`: nor over new ones, until the next cut. */
  freeze(all?: 'all'): void
  close(): Promise<void>
}

/**
 * `target`: asked at each connection, since the server may start later. `delay`: milliseconds by which all that the server
 * sends over web sockets is late.
 */
export async function startRelay(target: () => number, delay = 0): Promise<Relay> {
  const sockets = new Set<Socket>()
  let isSilent = false
  const server = createServer((client) => {
    if (isSilent) {
      sockets.add(client.on('error', () => undefined).on('close', () => sockets.delete(client)))
      return
    }
    const onward = connect(target(), '127.0.0.1')
    for (const [socket, other] of [
      [client, onward],
      [onward, client],
    ] as const) {
      sockets.add(socket)
      socket.on('error', () => other.destroy())
      socket.on('close', () => {
        sockets.delete(socket)
        other.destroy()
      })
    }
    client.pipe(onward)
    if (delay > 0) sendLate(client, onward, delay)
    else onward.pipe(client)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const cut = (isHit = (): boolean => true): void => {
    isSilent = false
    sockets.forEach((socket) => isHit() && socket.destroy())
  }
  return {
    port: (server.address() as AddressInfo).port,
    cut,
    freeze(all) {
      isSilent = all !== undefined
      sockets.forEach((socket) => socket.unpipe().pause())
    },
    async close() {
      cut()
      await new Promise((resolve) => server.close(resolve))
    },
  }
}

function sendLate(client: Socket, onward: Socket, delay: number): void {
  let isWebSocket = false
  client.once('data', (start) => (isWebSocket = /^upgrade: websocket/im.test(start.toString())))
  onward.on('data', (chunk) => {
    if (isWebSocket) setTimeout(() => client.write(chunk), delay)
    else client.write(chunk)
  })
}
