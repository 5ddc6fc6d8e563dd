import { once } from 'node:events'
import { createServer as createHttpServer } from 'node:http'
import { connect, createServer } from 'node:net'
import type { AddressInfo, Socket } from 'node:net'
import { Server } from 'socket.io'
import { expect, onTestFinished, test } from 'vitest'
import { openPhoneSocket } from './phoneSocket'
import type { SocketEnd } from './phoneSocket'

test('an attempt that is given up leaves no connection, for which a browser would hold back the next one', async () => {
  const silent = createServer()
  onTestFinished(() => void silent.close())
  silent.listen(0, '127.0.0.1')
  await once(silent, 'listening')
  const { port } = silent.address() as AddressInfo
  const connection = once(silent, 'connection') as Promise<[Socket]>
  const end = new Promise<SocketEnd>((resolve) => {
    openPhoneSocket(`http://127.0.0.1:${port}`, 300, {
      onUp: () => undefined,
      onEnvelope: () => undefined,
      onEnd: resolve,
    })
  })
  const [socket] = await connection
  // An accepted socket isn't read by itself. Unread data would keep its end from being noticed,
  // and 'close' wouldn't come.
  socket.resume()
  const closed = once(socket, 'close')
  expect(await end).toEqual({ reason: 'timeout' })
  await closed
})

test('an attempt also ends in time when the network goes after the first half of it', async () => {
  const http = createHttpServer()
  const cloud = new Server(http)
  onTestFinished(() => cloud.close())
  // Whoever knocks hears nothing more.
  const knocked: unknown[] = []
  // This never calls next, so the transport opens but 'connect' never follows. The library's own
  // limit is over by then, and the timer in openPhoneSocket has to end the attempt after 1000
  // milliseconds.
  cloud.use((socket) => void knocked.push(socket))
  await new Promise<void>((done) => http.listen(0, '127.0.0.1', done))
  const attempt = (): Promise<SocketEnd> =>
    new Promise((resolve) => {
      openPhoneSocket(`http://127.0.0.1:${(http.address() as AddressInfo).port}`, 1000, {
        onUp: () => undefined,
        onEnvelope: () => undefined,
        onEnd: resolve,
      })
    })
  let end = await attempt()
  // On a busy machine the time may be over before that.
  while (knocked.length === 0) end = await attempt()
  expect(end).toEqual({ reason: 'timeout' })
})

test('a network that was silent and is back carries what was said meanwhile, long before the attempt would end', async () => {
  const http = createHttpServer((_request, response) => response.end())
  const cloud = new Server(http)
  onTestFinished(() => cloud.close())
  const heard = new Promise((resolve) => cloud.on('connection', (socket) => socket.on('sync', resolve)))
  await new Promise<void>((done) => http.listen(0, '127.0.0.1', done))
  // What it swallows stays lost.
  let isSilent = true
  const network = createServer((line) => {
    line.on('error', () => undefined)
    // A line accepted during the silence is never piped, even after isSilent turns false. Only a
    // new connection gets through.
    if (isSilent) return
    const onward = connect((http.address() as AddressInfo).port, '127.0.0.1')
    line.pipe(onward).pipe(line)
    onward.on('error', () => undefined)
  })
  onTestFinished(() => void network.close())
  network.listen(0, '127.0.0.1')
  await once(network, 'listening')
  const ends: SocketEnd[] = []
  const socket = openPhoneSocket(`http://127.0.0.1:${(network.address() as AddressInfo).port}`, 60_000, {
    onUp: () => undefined,
    onEnvelope: () => undefined,
    onEnd: (end) => ends.push(end),
  })
  onTestFinished(() => socket.close())
  const said = { type: 'sync', sid: {}, cnt: { id: 'connect' } } as unknown as Parameters<
    typeof socket.send
  >[0]
  // Nothing is connected yet, so the envelope is also kept in the waiting list, and goes out again
  // over the socket opened on the network's return.
  socket.send(said)
  await new Promise((resolve) => setTimeout(resolve, 3000))
  isSilent = false
  expect(await heard).toEqual(said)
  // Changing sockets must not look like an end: release takes the listeners off before it closes
  // the old one.
  expect(ends).toEqual([])
})
