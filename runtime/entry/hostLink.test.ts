/*
 * Plays the hosting process: sends messages to an application through `handleMessage` and checks
 * what becomes of its sessions, its settings and the answers in `toHost`. Before each test a new
 * application opens with the session `S1`, and its channels are replaced by fakes that write what
 * they get into `envelopes`. A test can hold a channel's work open through `endOfCommands`. Nearly
 * all checks follow `send` directly, because these handlers do their work before the first wait.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { MockInstance } from 'vitest'
import type { MessageToApp, SyncEnvelope } from '../../common/hostProtocol'
import { readServiceSettings } from '../../common/serviceSettings'
import { openSession } from '../../test/support/session'
import type { TestSession } from '../../test/support/session'
import type { FileDriver } from '../fs/driver'
import { handleMessage } from './hostLink'
import type { Channel } from '../session/neighbours'
import { processAppMessage } from './messageIntake'

let opened: TestSession
let envelopes: string[]
/**
 * The fake channel returns this for each envelope. It is read at the time of the call, so a test
 * can replace it between two messages.
 */
let endOfCommands: Promise<void>
let log: MockInstance

beforeEach(() => {
  envelopes = []
  endOfCommands = Promise.resolve()
  opened = openSession({
    offline: false,
    register(application) {
      application.createSync = ({ id }) =>
        ({
          enabled: false,
          isServer: true,
          // `false` lets every broadcast through to `handleMessage` below. With `undefined` the
          // session would be skipped.
          isForOthers: () => false,
          handleAppTerminate: () => undefined,
          onProxyMessage: ({ cnt }: SyncEnvelope) => {
            // The session's id comes first, as in `P1 connect`, so a test sees whose channel got
            // the envelope.
            envelopes.push(`${id} ${cnt.id}`)
            return endOfCommands
          },
          handleMessage: (message: unknown) => envelopes.push(`${id} ${String(message)}`),
        }) as unknown as Channel
    },
  })
  // Silent from here on. A test that follows a log entry to the host has to restore the real
  // method first.
  log = vi.spyOn(opened.application, 'log').mockReturnValue()
})

function send(message: MessageToApp): void {
  handleMessage(opened.application, message, { createFileDriver: () => ({}) as FileDriver })
}

test('the first messages tell the process who it is; its log goes to the host', () => {
  const { application, toHost } = opened
  vi.restoreAllMocks()
  send({
    type: 'initApp',
    sender: 'master',
    appid: 'BE',
    url: 'https://host',
    name: 'Bottega',
    online: true,
    path: '/apps/be',
    publicUrl: 'https://host/app',
    params: { gmapKey: 'k' },
    services: readServiceSettings({}),
    workerIdx: 2,
  })
  // `be` is the last part of the path `/apps/be`. The name `Bottega` is kept apart from it, in
  // `application.name`.
  expect(application.info).toMatchObject({ appName: 'be', workerIdx: 2 })
  application.log('INFO', 'hello', 'here')
  expect(toHost).toEqual([
    { type: 'log', level: 'INFO', message: 'hello', sender: 'here', data: { app: 'Bottega' } },
  ])
  const url = opened.session.requestConnectionUrl()
  // Index 1, because the log entry above is still the first message in `toHost`.
  const { cnt } = toHost[1] as { cnt: { ctoken: string } }
  expect(url).toBe(`https://host/Bottega/?sid=S1&ctoken=${cnt.ctoken}`)
  // The sender was `master`, not `ide`, so the code is refused before it runs. The host still gets
  // an answer, and the name stays.
  send({ type: 'eval', cnt: { id: '1', text: 'App.name = "taken"' } })
  expect(toHost.at(-1)).toMatchObject({
    type: 'evalResult',
    cnt: { id: '1', error: expect.any(String) as string },
  })
  expect(application.name).toBe('Bottega')
})

describe('a channel of a phone', () => {
  const sid = { sidsrv: 'P1' }

  test('has a session from its connection to its end, which waits for the running commands', async () => {
    const { application } = opened
    // Only `connect` opens a session. This envelope comes too early and reaches no channel, which
    // is why `envelopes` lacks it at the end.
    send({ type: 'sync', sid, cnt: { id: 'msg' } })
    expect(application.sessionMap.has('P1')).toBe(false)
    send({ type: 'sync', sid, cnt: { id: 'connect' }, request: { remoteAddress: '10.0.0.1' } })
    const session = application.sessionMap.get('P1')
    expect(session?.device.ipAddress).toBe('10.0.0.1')
    let finish = (): void => undefined
    endOfCommands = new Promise((resolve) => (finish = resolve))
    send({ type: 'sync', sid, cnt: { id: 'disconnect' } })
    // Gives the handler a turn in which it could go on. It must still be waiting for
    // `endOfCommands`, so the session lives.
    await session?.sleep(0)
    expect(session?.terminating).toBe(false)
    finish()
    await session?.sleep(0)
    expect(session?.terminating).toBe(true)
    expect(application.sessionMap.has('P1')).toBe(false)
    expect(envelopes).toEqual(['P1 connect', 'P1 disconnect'])
  })

  test('in a shared preview belongs to the session that is there', () => {
    const { application } = opened
    // With `febe` even a `connect` only looks for a session. There is no `P1`, so one warning is
    // logged and nothing is created.
    send({ type: 'sync', sid: { ...sid, febe: true }, cnt: { id: 'connect' } })
    expect(application.sessionMap.has('P1')).toBe(false)
    expect(log).toHaveBeenCalledTimes(1)
  })

  test('hears the broadcasts of all others', () => {
    opened.application.createSession('P1')
    opened.application.createSession('P2')
    send({ type: 'syncBroad', cnt: { sid: 'P1', msg: 'news' } })
    // `P1` sent the message and doesn't get it back.
    expect(envelopes).toEqual(['S1 news', 'P2 news'])
  })
})

test('sessions end when the host says so', async () => {
  const { application, session, toHost } = opened
  const other = application.createSession('A')
  send({ type: 'gst' })
  // `A` was created after `S1` but stands first, because the answer is sorted.
  expect(toHost).toEqual([{ type: 'gstr', cnt: { sessions: ['A', 'S1'] } }])
  send({ type: 'dcas', sid: 'A' })
  expect([other.terminating, session.terminating]).toEqual([true, false])
  expect([...application.sessionMap.keys()]).toEqual(['S1'])
  send({ type: 'terminate' })
  expect(session.terminating).toBe(true)
})

test('a database that the host creates is waited for, by all who asked', async () => {
  const { application, toHost } = opened
  const asked = [application.createDatabase('Shops'), application.createDatabase('Shops')]
  const failing = application.createDatabase('Other')
  // Two requests for `Shops` make one question to the host, and its one answer settles both.
  expect(toHost).toEqual([
    { type: 'cdb', dbname: 'Shops' },
    { type: 'cdb', dbname: 'Other' },
  ])
  send({ type: 'cdbres', dbname: 'Shops' })
  send({ type: 'cdbres', dbname: 'Other', err: 'disk full' })
  await Promise.all(asked)
  await expect(failing).rejects.toThrow('disk full')
})

test('a parameter counts once the host has sent it back', () => {
  const { application, session, toHost } = opened
  const changes: unknown[] = []
  session.onParameterChange = (...change) => changes.push(change)
  session.setParameter('mailFrom', 'a@b.it')
  // Setting it has only asked the host so far. The old value counts until the message comes back.
  expect(session.getParameter('mailFrom')).toBeUndefined()
  const { cnt } = toHost[0] as Extract<MessageToApp, { type: 'chpar' }>
  send({ type: 'chpar', cnt })
  send({ type: 'chpar', cnt: { par: 'gmapKey', new: 'k' } })
  expect(application.params).toEqual({ mailFrom: 'a@b.it', gmapKey: 'k' })
  // Only `mailFrom` is reported here. The change of `gmapKey` doesn't show up in this list, but in
  // the theme.
  expect(changes).toEqual([['mailFrom', undefined, 'a@b.it']])
  // Widgets look for it there.
  expect(session.theme).toMatchObject({ gmapKey: 'key=k' })
  // Anybody can send this event. It only counts when it comes from a phone's own shell.
  processAppMessage(application, {
    sid: 'S1',
    content: [{ id: 'handleChangedAppParamOffline', content: { par: 'mailFrom', new: 'x' } }],
  })
  expect(session.getParameter('mailFrom')).toBe('a@b.it')
})

test('the process says that it lives, whatever else it does', () => {
  send({ type: 'wdreq' })
  // Every object inherits a `constructor`. A plain lookup in the table of handlers would find it
  // and call it, so this must be ignored like any unknown type.
  send({ type: 'constructor' } as unknown as MessageToApp)
  expect(opened.toHost).toEqual([{ type: 'wdres' }])
})
