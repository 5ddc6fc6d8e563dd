/*
 * Runs a Socket.IO server and client over the loopback address to check how a guarded socket
 * treats a slow reader and a message with attachments. Each test opens its own pair, puts the
 * guard on the server's end, and then waits for delivery or for the disconnect.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Server } from 'socket.io'
import type { Socket } from 'socket.io'
import { io as connect } from 'socket.io-client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { guardSocket, textParser } from './sockets'

const PIECE = 'x'.repeat(100_000)

async function openPair(): Promise<{ served: Socket; client: ReturnType<typeof connect> }> {
  const http = createServer()
  const server = new Server(http, { transports: ['websocket'], parser: textParser })
  await new Promise<void>((done) => http.listen(0, '127.0.0.1', done))
  // Listens before the client exists, so that its connection can't be missed.
  const arrived = once(server, 'connection')
  const { port } = http.address() as AddressInfo
  const client = connect(`http://127.0.0.1:${port}`, { transports: ['websocket'], reconnection: false })
  onTestFinished(async () => {
    client.disconnect()
    await server.close()
  })
  return { served: (await arrived)[0] as Socket, client }
}

test('who reads gets any amount, who does not is cut', async () => {
  const { served, client } = await openPair()
  guardSocket(served, 5 * PIECE.length)
  let received = 0
  client.on('piece', () => received++)
  // Each piece must arrive before the next one leaves. Ten million characters pass in all, twenty
  // times the limit, because the guard's count starts again at each drain.
  for (let i = 1; i <= 100; i++) {
    served.emit('piece', PIECE)
    await expect.poll(() => received, { interval: 1 }).toBe(i)
  }
  const ended = once(served, 'disconnect')
  // All pieces are sent in one turn, in which nobody can take anything.
  for (let i = 0; i < 100; i++) served.emit('piece', PIECE)
  await ended
})

test('a message with attachments ends the connection', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const { served, client } = await openPair()
  guardSocket(served)
  const ended = new Promise((resolve) => served.once('disconnect', resolve))
  // Bytes travel as an attachment, and the parser allows none.
  client.emit('x', new Uint8Array(5))
  await ended
})
