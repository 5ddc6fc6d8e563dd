/*
 * Runs the socket rules against a real server on the loopback interface, with real clients. Each
 * test starts its own server through openServer and gets back a function that opens one connection
 * and returns both of its ends. The tests then act on one end and watch the other to see who is
 * cut and who stays. Servers and clients are closed when the test finishes.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Socket } from 'socket.io'
import { io as connect } from 'socket.io-client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Outflow } from './outflow'
import { openSockets } from './sockets'

const PIECE = 'x'.repeat(100_000)

interface Pair {
  served: Socket
  client: ReturnType<typeof connect>
}

/** `outflow`: limits that are small enough for a test. */
async function openServer(
  outflow?: Outflow,
  mostOfNetwork?: number,
  http = createServer(),
): Promise<() => Promise<Pair>> {
  // addressOf gives the same answer for each request, so all clients of a test count as one
  // network.
  const server = openSockets(
    http,
    () => true,
    () => '',
    mostOfNetwork,
  )
  // This guard works beside the one that openSockets sets up, whose limit of 32 Mi characters for
  // one connection these tests don't reach.
  server.engine.on('connection', (connection) => outflow?.guard(connection))
  await new Promise<void>((done) => http.listen(0, '127.0.0.1', done))
  onTestFinished(() => server.close())
  const { port } = http.address() as AddressInfo
  return async () => {
    // Listening starts before the client connects, so the event can't be missed. It takes
    // whichever socket arrives next, so pairs have to be opened one after the other.
    const arrived = once(server, 'connection')
    // Without reconnection a client that was cut stays disconnected, which the tests rely on. With
    // forceNew each client has a connection of its own.
    const options = { transports: ['websocket'], reconnection: false, forceNew: true }
    const client = connect(`http://127.0.0.1:${port}`, options)
    onTestFinished(() => void client.disconnect())
    return { served: (await arrived)[0] as Socket, client }
  }
}

test('who reads gets any amount, who does not is cut', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const { served, client } = await (await openServer(new Outflow(5 * PIECE.length)))()
  let received = 0
  client.on('piece', () => received++)
  for (let i = 1; i <= 100; i++) {
    served.emit('piece', PIECE)
    // Waiting for each piece lets the network take it before the next, so 100 pieces pass under a
    // limit of five.
    await expect.poll(() => received, { interval: 1 }).toBe(i)
  }
  const ended = once(served, 'disconnect')
  // All pieces are sent in one turn, in which nobody can take anything.
  for (let i = 0; i < 100; i++) served.emit('piece', PIECE)
  await ended
})

test('when too much is waiting for all together, whoever has most is cut', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const open = await openServer(new Outflow(Infinity, 10 * PIECE.length))
  const pairs = [await open(), await open(), await open()]
  const received = pairs.map(() => 0)
  for (const [i, { client }] of pairs.entries()) client.on('piece', () => received[i]!++)
  // Nine pieces stay below the limit of ten. The first one of the third connection exceeds it,
  // because each packet is a little longer than its piece, and the second connection holds most.
  const amounts = [3, 6, 2]
  for (const [i, { served }] of pairs.entries())
    for (let piece = 0; piece < amounts[i]!; piece++) served.emit('piece', PIECE)
  await expect.poll(() => pairs.map(({ client }) => client.connected)).toEqual([true, false, true])
  await expect.poll(() => [received[0], received[2]]).toEqual([3, 2])
})

test('a message with attachments ends the connection', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const { served, client } = await (await openServer())()
  const ended = new Promise((resolve) => served.once('disconnect', resolve))
  // The client sends binary data as an attachment, and the server's decoder allows none.
  client.emit('x', new Uint8Array(5))
  await ended
})

// An error that nobody takes makes this run fail.
test('a stranger ends nothing but his own connection', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const http = createServer()
  const open = await openServer(undefined, undefined, http)
  const { served, client } = await open()
  // An emitter throws when an event named error has no listener. That x still arrives afterwards
  // shows that the connection survived.
  client.emit('error', null)
  client.emit('x')
  await new Promise((resolve) => served.once('x', resolve))
  // The server's own upgrade listener was added earlier, so the line breaks while allowRequest is
  // still waiting for its decision.
  http.once('upgrade', (_request, line) => line.destroy(new Error('lost before its turn')))
  client.disconnect().connect()
  await new Promise((resolve) => client.once('connect_error', resolve))
})

test('where a network has no more room, whoever has asked for nothing makes room for the next one', async () => {
  const open = await openServer(undefined, 2)
  const [asking, silent] = [await open(), await open()]
  const heard = once(asking.served, 'x')
  asking.client.emit('x')
  // Only the second message takes a connection off the silent ones. Without this wait the asking
  // one, being the oldest, could be cut instead.
  await heard
  const next = await open()
  await expect.poll(() => silent.client.connected).toBe(false)
  expect([asking.client.connected, next.client.connected]).toEqual([true, true])
})
