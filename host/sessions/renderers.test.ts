/*
 * Plays browsers against Renderers with fake sockets, a single fake worker and a clock that the
 * tests move. A browser is accepted with its socket, gets ids from admit and shows them in an
 * "asid" message; the session then begins asynchronously, so a test advances the clock before it
 * looks. The tests read the outcome from the worker's session count, the messages sent to it and
 * the state of the sockets. They cover the room for sessions, repeated starts, guests, and
 * purposes with an end.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { OWNER } from '../../common/hostProtocol'
import type { MessageToApp } from '../../common/hostProtocol'
import { FakeSocket } from '../../test/support/fakeSocket'
import { Renderers } from './renderers'
import type { ClientIds } from './renderers'
import type { WorkerPool } from '../processes/workerPool'

/** Long enough for thousands of sessions that begin one after the other. */
const LONG = 200_000
const DAY = 24 * 3_600_000

// Just these are faked. Promises and setImmediate go on as usual, and the date moves with the
// timers.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }))
afterEach(() => void vi.useRealTimers())

interface Opened {
  socket: FakeSocket
  sid: string
}

function startRenderers() {
  const ended: string[] = []
  const worker = {
    sessions: 0,
    send(message: MessageToApp): boolean {
      // A "dcas" message tells the worker that a session is over, so this list holds the ended
      // sessions in their order.
      if (message.type === 'dcas') ended.push(message.sid)
      return true
    },
  }
  const pool = {
    whenRunning: () => Promise.resolve(worker),
    sessions: () => [worker.sessions],
  } as unknown as WorkerPool
  const renderers = new Renderers(pool, () => '/', 'secret')
  onTestFinished(() => renderers.endAll())
  // Returns before the session has begun. Whoever calls it has to advance the clock before
  // counting sessions.
  const open = (remoteAddress: string): Opened => {
    const socket = new FakeSocket()
    renderers.accept(socket.asSocket(), 'b1', remoteAddress, {})
    const ids = renderers.admit('b1', null, null)
    socket.emit('asid', ids)
    return { socket, sid: ids.sid }
  }
  // The token has to be known before admit is asked with it. The guest comes as another browser
  // from another address and joins the given session instead of getting its own.
  const invite = (sid: string): FakeSocket => {
    renderers.addToken(sid, 'link')
    const guest = new FakeSocket()
    renderers.accept(guest.asSocket(), 'b2', '10.0.0.2', {})
    guest.emit('asid', renderers.admit('b2', sid, 'link'))
    return guest
  }
  return { renderers, worker, ended, open, invite }
}

test('of thousands of sessions that browsers have left, the oldest end', async () => {
  const { worker, ended, open } = startRenderers()
  const staying = open('10.0.0.1')
  // 250 addresses with 6 sessions each stay far below the 200 at which a single network is full in
  // the next test.
  const left = Array.from({ length: 1500 }, (_, i) => open(`10.0.1.${i % 250}`))
  await vi.advanceTimersByTimeAsync(LONG)
  expect(worker.sessions).toBe(1501)
  for (const { socket } of left) socket.disconnect()
  await vi.advanceTimersByTimeAsync(0)
  // Of the 1500 that were left 1000 may stay, so the first 500 end. With the one still open that
  // makes 1001.
  expect(ended).toEqual(left.slice(0, 500).map(({ sid }) => sid))
  expect(staying.socket.connected).toBe(true)
  expect(worker.sessions).toBe(1001)
})

test('one network can fill its own room alone, and whoever leaves makes place', async () => {
  const { worker, ended, open } = startRenderers()
  // These addresses have their first 64 bits in common. The neighbour's differ in the fourth
  // group, so it isn't counted with them.
  const many = Array.from({ length: 205 }, (_, i) => open(`2001:db8::${i}`))
  const neighbour = open('2001:db8:0:1::1')
  await vi.advanceTimersByTimeAsync(LONG)
  expect(many.filter(({ socket }) => socket.connected)).toHaveLength(200)
  expect(neighbour.socket.connected).toBe(true)
  many[0]!.socket.disconnect()
  await vi.advanceTimersByTimeAsync(0)
  const next = open('2001:db8::1')
  await vi.advanceTimersByTimeAsync(0)
  expect(next.socket.connected).toBe(true)
  expect(ended).toEqual([many[0]!.sid])
  // 199 of the first network, the one that took the free place, and the neighbour.
  expect(worker.sessions).toBe(201)
})

test('a browser that begins anew without end is cut, and nobody else who is shown the session', async () => {
  const { worker, open, invite } = startRenderers()
  const send = vi.spyOn(worker, 'send')
  const { socket, sid } = open('10.0.0.1')
  for (let i = 0; i < 100; i++) socket.emit('appmsg', { events: [{ id: 'onStart' }] })
  await vi.advanceTimersByTimeAsync(0)
  expect(socket.connected).toBe(false)
  // Ten of the hundred starts reach the worker. The guest's own start below is still accepted, so
  // the count is not one for the whole session.
  expect(send.mock.calls.filter(([message]) => JSON.stringify(message).includes('onStart'))).toHaveLength(10)
  const guest = invite(sid)
  guest.emit('appmsg', { events: [{ id: 'onStart' }] })
  await vi.advanceTimersByTimeAsync(0)
  expect(guest.connected).toBe(true)
})

test('guests get what all see, and nothing that is for the owner', async () => {
  const { renderers, open, invite } = startRenderers()
  const { socket: owner, sid } = open('10.0.0.1')
  await vi.advanceTimersByTimeAsync(0)
  const heard: unknown[] = []
  // The guest joins here, after the owner's session has begun. The wait that follows lets it get
  // in before anything is delivered.
  for (const [name, socket] of Object.entries({ owner, guest: invite(sid) }))
    socket.on('appmsg', ({ content }) => heard.push([name, content]))
  await vi.advanceTimersByTimeAsync(0)
  renderers.deliver(sid, OWNER, 'cookie')
  renderers.deliver(sid, undefined, 'screen')
  expect(heard).toEqual([
    ['owner', 'cookie'],
    ['owner', 'screen'],
    ['guest', 'screen'],
  ])
})

test('only the host gives a session another purpose than the app, whatever a browser says in its cookie', async () => {
  const { renderers, worker } = startRenderers()
  const send = vi.spyOn(worker, 'send')
  const show = async ({ sid, cid }: ClientIds): Promise<unknown> => {
    const socket = new FakeSocket()
    renderers.accept(socket.asSocket(), 'b1', '10.0.0.1', {})
    socket.emit('asid', { sid, cid })
    socket.emit('appmsg', { events: [{ id: 'onStart' }] })
    await vi.advanceTimersByTimeAsync(LONG)
    // The last message that the worker has got, or undefined if there was none. The spy keeps its
    // calls, so the forged ids have to be tried before the genuine ones.
    return send.mock.calls.at(-1)?.[0]
  }
  // The text of a purpose stands in the browser's name here, and behind the cid in the next line.
  // Neither way may start a session.
  const forged = renderers.admit('b1 cmd=trace&x=', null, null)
  expect(await show({ ...forged, cid: `${forged.cid}.cmd=trace&x= ` })).toBeUndefined()
  expect(await show(renderers.admit('b1', null, null, 'cmd=trace'))).toMatchObject({
    request: { query: { cmd: 'trace' } },
  })
})

test('what somebody may see for a day ends then, also where it is open', async () => {
  const { renderers, ended } = startRenderers()
  const ids = renderers.admit('b1', null, null, `cmd=trace&until=${Date.now() + DAY}`)
  const sentAway = vi.fn()
  const show = async (): Promise<FakeSocket> => {
    const socket = new FakeSocket()
    socket.on('redirect', sentAway)
    renderers.accept(socket.asSocket(), 'b1', '10.0.0.1', {})
    socket.emit('asid', ids)
    await vi.advanceTimersByTimeAsync(LONG)
    return socket
  }
  const open = await show()
  expect(sentAway).not.toHaveBeenCalled()
  // Moves the date without firing timers. It is now 200 seconds past the end, because show had
  // already used up that much, and the click is what meets the expired session.
  vi.setSystemTime(Date.now() + DAY)
  open.emit('appmsg', { events: [{ id: 'onClick' }] })
  await vi.advanceTimersByTimeAsync(0)
  expect([ended, open.connected]).toEqual([[ids.sid], false])
  // The same ids once more, on a new socket. sentAway counts for both sockets together.
  await show()
  expect(sentAway).toHaveBeenCalledOnce()
})
