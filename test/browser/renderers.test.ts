// Strangers to the sessions that run on the server: clients without a page, and people who open what others send them.

import { io } from 'socket.io-client'
import type { Socket } from 'socket.io-client'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { ClientCommand, ClientEvent } from '../../common/protocol'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

let server: TestHost

beforeAll(async () => {
  server = await startTestHost({ workers: 1 })
})

afterAll(() => server.stop())

interface Ids {
  sid: string
  cid: string
  /** All cookies, as a request sends them. */
  cookie: string
}

async function newIds(): Promise<Ids> {
  const response = await fetch(`${server.origin}/BE`, { redirect: 'manual' })
  const cookies = response.headers.getSetCookie().map((line) => line.split(';')[0]!)
  const value = (name: string): string =>
    cookies.find((cookie) => cookie.startsWith(`${name}=`))?.slice(name.length + 1) ?? ''
  return { sid: value('sid'), cid: value('cid'), cookie: cookies.join('; ') }
}

interface BareClient {
  socket: Socket
  commands: ClientCommand[]
  /** Addresses to which the host sent the client away. */
  redirects: string[]
  send(events: object[]): void
}

function connect({ sid, cid, cookie }: Ids): BareClient {
  const socket = io(server.origin, {
    forceNew: true,
    reconnection: false,
    transports: ['websocket'],
    extraHeaders: { cookie },
  })
  onTestFinished(() => void socket.disconnect())
  const client: BareClient = {
    socket,
    commands: [],
    redirects: [],
    send: (events) => void socket.emit('appmsg', { sid, events }),
  }
  socket.on('appmsg', ({ content }: { content: ClientCommand[] }) => client.commands.push(...content))
  socket.on('redirect', (address: string) => client.redirects.push(address))
  socket.emit('asid', { sid, cid })
  return client
}

const START: ClientEvent[] = [{ id: 'onStart', content: {} }, { id: 'defineStyle' }]

async function open(): Promise<BareClient & { ids: Ids }> {
  const ids = await newIds()
  const client = connect(ids)
  client.send(START)
  // The last command of a start. Tests count those that follow.
  await expect.poll(() => client.commands.some(({ id }) => id === 'isFeedbackEnabledResponse')).toBe(true)
  return { ...client, ids }
}

test('the ids of a session open nothing without the cookie of their browser, nor do ids that no host has made', async () => {
  const { ids } = await open()
  const other = await newIds()
  const attempts = [
    { ...ids, cookie: '' },
    { ...ids, cookie: other.cookie },
    { ...other, sid: ids.sid },
    { ...other, sid: crypto.randomUUID() },
    { sid: crypto.randomUUID(), cid: crypto.randomUUID(), cookie: 'browser=x' },
  ]
  for (const attempt of attempts) {
    const client = connect(attempt)
    client.send(START)
    await expect.poll(() => client.redirects).toEqual(['/BE'])
    expect(client.commands).toEqual([])
  }
  const upload = `${server.origin}/?mode=rest&msgType=input-upload&objId=1&sid=${ids.sid}`
  expect((await fetch(upload, { method: 'POST', body: 'x' })).status).toBe(404)
})

test("a link with a stranger's ids doesn't bring its reader into the stranger's session", async () => {
  const stranger = await open()
  const before = stranger.commands.length
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  await page.goto(`${server.origin}/client/index.html?sid=${stranger.ids.sid}&cid=${stranger.ids.cid}`)
  await page.getByRole('button', { name: 'Consegna' }).click()
  await page.getByLabel('Nome').fill('Ada')
  await page.getByLabel('Nome').press('Tab')
  await page.getByRole('button', { name: 'Spesa' }).click()
  expect(stranger.commands.length).toBe(before)
})

test.each([
  ['events in one message', 1, Array.from({ length: 700_000 }, () => ({ id: 'x' }))],
  ['errors', 30, Array.from({ length: 1000 }, () => ({ id: 'onUpdateElementError' }))],
])('whoever sends masses of %s is cut, and nobody waits for him', async (_what, times, events) => {
  const visitor = await open()
  const stranger = await open()
  for (let i = 0; i < times; i++) stranger.send(events)
  let longest = 0
  while (stranger.socket.connected) {
    const before = visitor.commands.length
    const start = await server.workTime()
    // Not a start: a browser may send only a few of these.
    visitor.send([{ id: 'isFeedbackEnabled' }])
    await vi.waitUntil(() => visitor.commands.length > before, { timeout: 60_000, interval: 5 })
    longest = Math.max(longest, (await server.workTime()) - start)
  }
  expect(longest).toBeLessThan(1000)
})
