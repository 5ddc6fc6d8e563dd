import { readFile } from 'node:fs/promises'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { systemClock } from '../../common/clock'
import { linkPhoneAndCloud, listen } from '../../test/support/phoneAndCloud'
import type { PhoneAndCloud } from '../../test/support/phoneAndCloud'
import { PATIENCE } from '../../test/support/patience'
import type { Session } from '../session/session'
import type { Sync } from './sync'
import { topicsMatches } from './messages/topics'
import { autoConnectTypes } from './types'
import type { ConnectOutcome } from './types'

afterEach(() => vi.useRealTimers())

function connectAlways(options?: Parameters<typeof linkPhoneAndCloud>[0]): PhoneAndCloud & { sync: Sync } {
  const link = linkPhoneAndCloud(options)
  const sync = link.phone.sync!
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.enabled = true
  onTestFinished(() => {
    sync.enabled = false
  })
  return Object.assign(link, { sync })
}

test.each<[unknown, unknown, boolean]>([
  ['*', 'x', true],
  [['a', 'b'], 'b', true],
  [{ shop: 5 }, { shop: 5, city: 'x' }, true],
  [{ shop: 5 }, { shop: [4, 5] }, true],
  [{ shop: 5 }, 'x', false],
  [{ shop: 5 }, { city: 'x' }, false],
  [5, '5', false],
  [undefined, undefined, true],
  [undefined, 'a', false],
  [{}, { shop: 5 }, true],
])('a message about %j for who wants %j: %s', (sent, wanted, expected) => {
  expect(topicsMatches(sent, wanted)).toBe(expected)
})

test('a phone connects, and the cloud speaks its language and time', async () => {
  const link = linkPhoneAndCloud()
  link.phone.locale.timeZone = 'Europe/Rome'
  link.phone.device.language = 'it-IT'
  const sync = link.phone.sync!
  sync.enabled = true
  expect(await Promise.all([sync.connect(), sync.connect()])).toEqual([true, true])
  expect(link.traffic.filter((envelope) => envelope === '> connect')).toHaveLength(1)
  const cloud = link.cloudSession()
  expect(cloud.locale.timeZone).toBe('Europe/Rome')
  const month = () => link.cloudSession().locale.moment('2026-01-05', 'YYYY-MM-DD').format('MMMM L')
  expect(month()).toBe('gennaio 05/01/2026')
  // Its user chooses another one, which also holds for the next connection.
  link.phone.locale.setLanguage('de')
  await vi.waitFor(() => expect(month()).toBe('Januar 05.01.2026'), PATIENCE)
  link.cut()
  await vi.waitFor(() => expect(sync.connectionStatus).toBe('disconnected'), PATIENCE)
  expect(await sync.connect()).toBe(true)
  expect([month(), link.cloudSession().device.language]).toEqual(['Januar 05.01.2026', 'it-IT'])
  sync.enabled = false
  await vi.waitFor(() => expect(link.cloud.sessionMap.size).toBe(0), PATIENCE)
})

test('a lost connection comes back, and every caller is answered', async () => {
  const { sync, cut } = connectAlways()
  await sync.connect()
  cut()
  await vi.waitFor(() => expect(sync.connectionStatus).toBe('disconnected'), PATIENCE)
  expect(await sync.connect()).toBe(true)
  sync.enabled = false
  expect(await sync.connect()).toBe(false)
})

test('closing a socket that never came up still ends the attempt', async () => {
  const { sync } = connectAlways()
  const answer = sync.connect()
  sync.enabled = false
  expect(await answer).toBe(false)
  await vi.waitFor(() => expect(sync.connectionStatus).toBe('disconnected'), PATIENCE)
})

test('attempts follow each other at growing distances', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  const link = linkPhoneAndCloud()
  const sync = link.phone.sync!
  link.unreachable = true
  const attempts: number[] = []
  const start = Date.now()
  sync.onConnectionStatusChange = () => {
    if (sync.connectionStatus === 'connecting') attempts.push(Date.now() - start)
  }
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.enabled = true
  for (let time = 0; time < 8000; time += 25) {
    await vi.advanceTimersByTimeAsync(25)
    await new Promise((resolve) => setImmediate(resolve))
  }
  const distances = attempts.slice(1).map((time, i) => time - attempts[i]!)
  for (const [i, expected] of [125, 250, 500, 1000, 2000].entries()) {
    expect(distances[i]).toBeGreaterThanOrEqual(expected)
    expect(distances[i]).toBeLessThan(expected + 100)
  }
  sync.enabled = false
})

test.each([
  ['got no answer', 0],
  ['fell asleep while it connected', 3_600_000],
])('a phone that %s tries again', async (_what, asleep) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  let answer = (): Promise<void> => new Promise(() => undefined)
  const { sync, traffic } = connectAlways({
    register(application) {
      if (!application.isOffline()) application.identify = () => answer()
    },
  })
  await vi.waitFor(
    () => expect([traffic, sync.connection.connectTimer !== undefined]).toEqual([['> connect'], true]),
    PATIENCE,
  )
  answer = () => Promise.resolve()
  vi.setSystemTime(Date.now() + asleep)
  await vi.advanceTimersByTimeAsync(sync.connectionTimeout)
  await vi.waitFor(() => expect(sync.connectionStatus).toBe('connected'), PATIENCE)
})

test.each([
  ['died in silence', true],
  ['still works', false],
])('a phone that moves to another network with a socket that %s leaves it: %s', async (_what, isDead) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { sync, phone, traffic, cloud } = connectAlways()
  phone.device.networkState = 'wifi'
  await sync.connect()
  const { socket } = sync.connection
  const { host } = cloud
  if (isDead) cloud.host = { send: () => undefined, exit: () => undefined }
  phone.device.networkState = 'cell_4g'
  sync.connection.networkWatcher([{ type: 'update', name: 'networkState', object: phone.device }])
  if (!isDead) await vi.waitFor(() => expect(traffic).toContain('< pong'), PATIENCE)
  await vi.advanceTimersByTimeAsync(4000)
  cloud.host = host
  await vi.advanceTimersByTimeAsync(1000)
  expect(sync.connection.socket !== socket).toBe(isDead)
})

test('whoever takes the phone of somebody who has left over a dead line waits for seconds at most', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { sync, cloud } = connectAlways()
  await sync.connect()
  cloud.host = { send: () => undefined, exit: () => undefined }
  let answer: unknown
  sync.run(async () => (answer = await sync.cmd.sendCommand({ id: 'order' }).catch(String)))
  await new Promise((resolve) => setImmediate(resolve))
  sync.run(() => sync.connection.renew())
  await vi.advanceTimersByTimeAsync(4000)
  expect(answer).toContain('interrupted')
})

test.each([
  ['was connected', true],
  ['was still connecting', false],
])(
  'a phone that %s notices within seconds that its line is dead, also after a long tunnel',
  async (_when, isConnected) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const link = connectAlways()
    const { sync, cloud, traffic } = link
    sync.connectionTimeout = 30_000
    if (isConnected) await sync.connect()
    cloud.host = { send: () => undefined, exit: () => undefined }
    await vi.waitFor(() => expect(traffic).toContain('> connect'), PATIENCE)
    const { socket } = sync.connection
    link.silent = true
    const answer = sync.cmd.sendCommand({ id: 'order' }).catch(String)
    await vi.advanceTimersByTimeAsync(20_000)
    expect(sync.connection.socket).toBe(socket)
    link.silent = false
    await vi.advanceTimersByTimeAsync(1200)
    expect(await answer).toContain('interrupted')
  },
)

test('whoever waits in a network that has fallen silent hears of it soon', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const link = connectAlways()
  const { sync } = link
  await sync.connect()
  const hear = vi.fn()
  sync.onSilence = hear
  link.silent = true
  // An open list asks by itself whether the cloud is there. Nobody waits for that.
  sync.run(() => sync.connection.answersWithin(15_000))
  await vi.advanceTimersByTimeAsync(12_000)
  expect(hear).not.toHaveBeenCalled()
  sync.run(() => sync.cmd.sendCommand({ id: 'order' }).catch(() => undefined))
  await vi.advanceTimersByTimeAsync(12_000)
  expect(hear).toHaveBeenCalledOnce()
})

test('a slow line is left alone, and so is a cloud that takes long', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const link = connectAlways()
  const { sync, cloudSession, traffic } = link
  await sync.connect()
  const { socket } = sync.connection
  cloudSession().sync!.cmd.onCommand = async ({ id }) => {
    await new Promise((resolve) => setTimeout(resolve, 10_000))
    return { result: id }
  }
  for (link.slowness of [6000, 0]) {
    const answer = sync.cmd.sendCommand({ id: 'order' })
    for (let time = 0; time < 18_000; time += 500) {
      await vi.advanceTimersByTimeAsync(500)
      await new Promise((resolve) => setImmediate(resolve))
    }
    expect(await answer).toBe('order')
  }
  expect(sync.connection.socket).toBe(socket)
  expect(traffic.filter((envelope) => envelope === '> connect')).toHaveLength(1)
})

test('a long answer keeps its thin line, where a new connection is answered sooner', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { sync, cloud, cloudSession, traffic } = connectAlways()
  await sync.connect()
  cloudSession().sync!.cmd.onCommand = ({ id }) => ({ result: id })
  const { socket } = sync.connection
  const host = cloud.host!
  /** What comes behind the answer has to wait, too. */
  let isBusy = false
  cloud.host = {
    ...host,
    send(message) {
      if (message.type === 'sync' && message.cnt.id === 'msg') {
        host.send({ ...message, cnt: { id: 'coming', params: 75_000 } })
        isBusy = true
      }
      if (isBusy) setTimeout(() => host.send(message), 20_000)
      else host.send(message)
    },
  }
  const answer = sync.cmd.sendCommand({ id: 'read' }).catch(String)
  await vi.waitFor(() => expect(traffic).toContain('< coming'), PATIENCE)
  for (let time = 0; time < 20_000; time += 500) {
    await vi.advanceTimersByTimeAsync(500)
    await new Promise((resolve) => setImmediate(resolve))
  }
  expect(await answer).toBe('read')
  expect(sync.connection.socket).toBe(socket)
})

test('a command without a network fails at once, and can be sent again when that is back', async () => {
  const { sync, phone, cloudSession, cut } = connectAlways()
  await sync.connect()
  phone.device.networkState = 'none'
  cut()
  await vi.waitFor(() => expect(sync.connectionStatus).toBe('disconnected'), PATIENCE)
  await expect(sync.cmd.sendCommand({ id: 'order' })).rejects.toThrow('interrupted')
  phone.device.networkState = 'wifi'
  await sync.connect()
  cloudSession().sync!.cmd.onCommand = ({ id }) => ({ result: id })
  expect(await sync.cmd.sendCommand({ id: 'order' })).toBe('order')
})

test('a refusal of the cloud reaches the phone and switches the channel off', async () => {
  const outcomes: ConnectOutcome[] = []
  const { sync } = connectAlways({
    register(application) {
      if (application.isOffline()) return
      const { createSync } = application
      application.createSync = (session) => {
        const made = createSync!(session)
        made.onConnect = (outcome) =>
          Object.assign(outcome, { cancel: true, cancelReason: 'closed for the night' })
        return made
      }
    },
  })
  sync.onConnect = (outcome) => void outcomes.push({ ...outcome })
  expect(await sync.connect()).toBe(false)
  expect(sync.enabled).toBe(false)
  expect(outcomes).toMatchObject([{ cancel: true, cancelReason: 'closed for the night' }])
})

test('a visitor who can’t be identified now is asked to come again, not sent away for good', async () => {
  const answers = [
    () => Promise.reject(new Error('the database is away')),
    () => new Promise<never>(() => {}),
    async (session: Session) => {
      session.visitor = { user: 'U1' }
    },
  ]
  const { phone, cloudSession } = linkPhoneAndCloud({
    clock: { ...systemClock, start: (milliseconds, callback) => setTimeout(callback, milliseconds / 100) },
    register(application) {
      // Time runs fast here, so a busy machine may need more attempts.
      application.identify = (session) => (answers.length > 1 ? answers.shift() : answers[0])!(session)
    },
  })
  const sync = phone.sync!
  onTestFinished(() => {
    sync.enabled = false
  })
  sync.autoConnect = autoConnectTypes.alwaysConnected
  sync.connectionTimeout = 1_000_000
  sync.enabled = true
  await vi.waitFor(() => expect(sync.connectionStatus).toBe('connected'), PATIENCE)
  expect(cloudSession().visitor).toEqual({ user: 'U1' })
})

test('a stranger gets the text of an error without stack and paths, which only the log keeps', async () => {
  const heard: string[] = []
  const link = connectAlways()
  listen(link, heard)
  const { sync } = link
  await sync.connect()
  const entries: unknown[] = []
  link.cloud.logWriter = (entry) => void entries.push(entry)
  link.cloudSession().sync!.cmd.onCommand = async ({ id }) => {
    if (id === 'read') await readFile('/no/such/file')
    if (id === 'write') throw Object.assign(new Error('could not extend file "/no/such"'), { code: '53100' })
    throw new Error('no cake')
  }
  for (const id of ['read', 'write'])
    await expect(sync.cmd.sendCommand({ id })).rejects.toThrow('The server cannot do this now')
  await expect(sync.cmd.sendCommand({ id: 'cake' })).rejects.toThrow('no cake')
  expect(heard.join()).toContain('no cake')
  expect(heard.join()).not.toMatch(/\/no\/such|sync\.test/)
  const log = JSON.stringify(entries)
  for (const text of ['/no/such/file', 'no cake', 'sync.test']) expect(log).toContain(text)
})

test('commands are answered, fail with the cloud’s text, and never wait for ever', async () => {
  const link = connectAlways()
  const { sync } = link
  await sync.connect()
  const cloud = link.cloudSession().sync!
  let release = (): void => {}
  cloud.cmd.onCommand = async ({ id, amount }) => {
    if (id === 'double') return { result: [Number(amount) * 2, new Date(0)] }
    if (id === 'wait') await new Promise<void>((resolve) => (release = resolve))
    else throw new Error(`no ${id}`)
    return {}
  }
  expect(await sync.cmd.sendCommand({ id: 'double', amount: 4 })).toEqual([8, new Date(0)])
  await expect(sync.cmd.sendCommand({ id: 'cake', password: 'secret' })).rejects.toThrow(
    'Server exception: no cake',
  )

  const interrupted = sync.cmd.sendCommand({ id: 'wait', password: 'secret' })
  interrupted.catch(() => undefined)
  await vi.waitFor(
    () => expect(link.traffic.filter((envelope) => envelope === '> msg')).toHaveLength(3),
    PATIENCE,
  )
  link.cut()
  const error = await interrupted.catch((thrown: Error) => thrown.message)
  expect(error).toMatch(/^The connection was unexpectedly interrupted/)
  expect(error).not.toContain('secret')
  // The session on the cloud goes on until it has finished its work.
  const session = link.cloud.sessionMap.size
  expect(session).toBeGreaterThan(0)
  release()

  sync.cmd.commandTimeout = 50
  await sync.connect()
  link.cloudSession().sync!.cmd.onCommand = () => new Promise(() => {})
  await expect(sync.cmd.sendCommand({ id: 'sleep' })).rejects.toThrow('Execution timeout after 50 ms')
})

test('a channel that connects as needed stays open for a slow answer, and closes then', async () => {
  const link = linkPhoneAndCloud()
  const sync = link.phone.sync!
  Object.assign(sync, { autoDisconnectTimeout: 50, enabled: true })
  await sync.connect()
  link.cloudSession().sync!.cmd.onCommand = async () => {
    await new Promise((resolve) => setTimeout(resolve, 200))
    return { result: 'done' }
  }
  expect(await sync.cmd.sendCommand({ id: 'slow' })).toBe('done')
  await vi.waitFor(() => expect(sync.connectionStatus).toBe('disconnected'), PATIENCE)
})

test('the first commands follow the connect request, and are done once the cloud knows who asks', async () => {
  let identified = (): void => undefined
  const { sync, traffic } = connectAlways({
    register(application) {
      if (application.isOffline()) return
      application.identify = async (session) => {
        await new Promise<void>((resolve) => (identified = resolve))
        session.visitor = { user: 'U1' }
      }
      const { createSync } = application
      application.createSync = (session) => {
        const made = createSync!(session)
        made.cmd.onCommand = () => ({ result: session.visitor.user })
        return made
      }
    },
  })
  const answer = sync.cmd.sendCommand({ id: 'who' })
  await vi.waitFor(() => expect(traffic).toEqual(['> connect', '> msg']), PATIENCE)
  identified()
  expect(await answer).toBe('U1')
})

test('an answer with a number that JSON doesn’t know arrives', async () => {
  const { sync, cloudSession } = connectAlways()
  await sync.connect()
  cloudSession().sync!.cmd.onCommand = () => ({ result: { free: 2n ** 60n } })
  expect(await sync.cmd.sendCommand({ id: 'space' })).toEqual({ free: '1152921504606846976' })
})

test('whoever asks for more than the cloud can keep in memory is cut off', async () => {
  const { sync, cloudSession, traffic } = connectAlways()
  await sync.connect()
  let goOn!: () => void
  const waiting = new Promise<void>((resolve) => (goOn = resolve))
  cloudSession().sync!.cmd.onCommand = () => waiting
  const text = 'x'.repeat(1_000_000)
  const answers = Array.from({ length: 17 }, () => sync.cmd.sendCommand({ id: 'keep', text }))
  const outcomes = await Promise.allSettled(answers)
  goOn()
  expect(outcomes.map(({ status }) => status)).not.toContain('fulfilled')
  expect(traffic).toContain('< disconnect')
})

test('of many commands of one phone a few run at a time, and all are answered', async () => {
  const { sync, cloudSession } = connectAlways()
  await sync.connect()
  let [running, most] = [0, 0]
  cloudSession().sync!.cmd.onCommand = async ({ n }) => {
    most = Math.max(most, ++running)
    await new Promise((resolve) => setImmediate(resolve))
    running--
    if (n === 5) throw new Error('five')
    return { result: n }
  }
  const numbers = Array.from({ length: 100 }, (_, n) => n)
  const answers = await Promise.all(
    numbers.map((n) => sync.cmd.sendCommand({ id: 'count', n }).catch(() => 'failed')),
  )
  expect(answers).toEqual(numbers.map((n) => (n === 5 ? 'failed' : n)))
  expect(most).toBe(4)
})
