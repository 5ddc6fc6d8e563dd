/*
 * Tests the recorder against a local statistics service and a real temporary folder. Recorders
 * opened in one test have separate sessions but the same folder, so they meet only through the
 * names of their files, as separate processes would. Events are logged, saved into files and sent
 * when a test asks for it; no timer does that here. The tests then compare what reached the
 * service with what still waits in the folder.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { ANALYTICS_KEY, analyticsService, Statistics } from '../../tools/standIns/analytics'
import { File } from '../fs/file'
import { FS } from '../fs/fs'
import { NodeDriver } from '../fs/node/nodeDriver'
import type { Session } from './session'
import { UsageRecorder } from './usageRecorder'

// Otherwise the clock that one test sets would go on into the next.
afterEach(() => void vi.useRealTimers())

/** Recorders of several processes that share a folder, and the server that they send to. */
async function openCloud() {
  const rootPath = await mkdtemp(join(tmpdir(), 'usage-'))
  const statistics = new Statistics()
  const service = await analyticsService(statistics).start()
  onTestFinished(async () => {
    await service.stop()
    await rm(rootPath, { recursive: true })
  })
  const open = (): UsageRecorder => {
    const session: Session = {
      id: '',
      sessionName: 'ada',
      cookies: {},
      fs: new FS(new NodeDriver({ rootPath, publicUrl: '' })),
      runningSession: true,
      sync: null,
      device: {},
      application: {
        info: {},
        isOffline: () => false,
        log: () => undefined,
        // No test expects a failure to reach the application, so one that does is reported as an
        // error.
        handleException: (error) => expect.unreachable(String(error)),
      },
      setCookie: () => undefined,
      typedTexts: () => ['segreto'],
    }
    const recorder = new UsageRecorder(session)
    // Sets the same fields as `openAnalytics`, but without its interval, so that each test decides
    // when something is sent.
    Object.assign(recorder, { serverUrl: service.origin, apiKey: ANALYTICS_KEY, enabled: true })
    return recorder
  }
  // Rejects as long as nothing has been saved, because the first write creates the folder.
  const waiting = (): Promise<string[]> => readdir(join(rootPath, 'files/private/_logs'))
  return { open, service, statistics, waiting }
}

test('each event arrives once, although the server refuses and breaks off', async () => {
  const { open, service, statistics, waiting } = await openCloud()
  const [one, other] = [open(), open()]
  const names = Array.from({ length: 1300 }, (_, i) => `event ${i}`)
  // `other` gets events 0, 3, 6 and so on, `one` the two between them.
  for (const [i, name] of names.entries()) {
    ;(i % 3 ? one : other).logEvent(name)
    if (i % 100 === 0) {
      // The kind of failure changes every hundred events: 0 gives 'error', 100 'cutBefore', 200
      // 'cutAfter', 300 'page', and 400 'error' again.
      service.fail((['error', 'cutBefore', 'cutAfter', 'page'] as const)[(i / 100) % 4]!, { times: 2 })
      // Both send at the same time, so they compete for the same files. Only the one whose rename
      // succeeds may send a file.
      await Promise.all([one.save({ close: true, send: true }), other.save({ send: true })])
    }
  }
  service.work()
  one.terminate()
  other.terminate()
  await Promise.all([one.save({ send: true }), other.save({ send: true })])
  expect(await waiting()).toEqual([])
  // Sorted, because files of two recorders arrive in no fixed order.
  expect([...statistics.events.values()].map(({ eventName }) => eventName).toSorted()).toEqual(
    names.toSorted(),
  )
})

test('files are sent also while other sessions close theirs', async () => {
  const { open, waiting } = await openCloud()
  const [one, ...others] = Array.from({ length: 6 }, open)
  for (const recorder of [one!, ...others]) recorder.logEvent('tap')
  // Only the first file is closed and can be sent. The other five keep the name under which their
  // sessions still write.
  await Promise.all([one!.save({ close: true }), ...others.map((recorder) => recorder.save())])
  // Acts as if each open file were renamed between the listing and the question for its age. Such
  // a file must be left alone and not end the round.
  const gone = vi.spyOn(File.prototype, 'dateTime').mockRejectedValue(new Error('ENOENT'))
  onTestFinished(() => gone.mockRestore())
  await one!.save({ send: true })
  expect(await waiting()).toHaveLength(others.length)
})

test('a server that doesn’t know the key is asked once for all files', async () => {
  const { open, service, waiting } = await openCloud()
  const recorder = open()
  recorder.apiKey = 'wrong'
  for (let i = 0; i < 3; i++) {
    recorder.logEvent('tap')
    await recorder.save({ close: true })
  }
  await recorder.save({ send: true })
  // The first refusal ends the round, so two files are never tried. The one that was taken gets
  // its waiting name back, which makes three again.
  expect(service.requests).toHaveLength(1)
  expect(await waiting()).toHaveLength(3)
})

test('a screen counts the pauses that follow; after a long one the user begins anew', async () => {
  // Only the date is faked. Real timers keep the file system and the service going.
  vi.useFakeTimers({ toFake: ['Date'] })
  const { open } = await openCloud()
  const recorder = open()
  // Held across the change of id below, so the recorder has to go on with this same object.
  const { stats } = recorder
  const { sessionId } = stats
  const rest = (minutes: number): void => {
    recorder.onPause()
    vi.setSystemTime(Date.now() + minutes * 60_000)
    recorder.onResume()
  }
  const tap = { eleId: 'e', eleName: 'btn', eleType: 'element', eventName: 'analytics_click' } as const
  // Fifteen minutes are 900,000 milliseconds and still belong to the same session.
  rest(15)
  expect(stats.sessionId).toBe(sessionId)
  recorder.logPage({ pid: 'shop', name: 'Negozio' })
  recorder.logEvent({ ...tap, parentViewId: 'part of it' })
  // The first event after the pause takes all of its time. The click has 0 of its own, but the
  // total stays, and its parent is the screen logged last instead of the one it names.
  expect(stats.events).toMatchObject([
    { eventName: 'analytics_show', eleName: 'Negozio', currentIdleTime: 900_000 },
    { eventName: 'analytics_click', parentViewId: 'shop', currentIdleTime: 0, totalIdleTime: 900_000 },
  ])
  // One minute more than before is enough for a new id.
  rest(16)
  expect(stats.sessionId).not.toBe(sessionId)
  recorder.logException(new Error('no segreto here'))
  // The name is in the statement and in the parameters, and may be in neither place of the record.
  const offendingCommand = "DELETE FROM Cliente WHERE Nome = 'Ada'"
  const detail = { offendingCommand, parameters: ['Ada'], dataModel: 'Zovir' }
  recorder.logException(Object.assign(new Error('locked'), { detail }), { uncought: true })
  expect(stats.exceptions).toMatchObject([
    { msg: 'no … here', uncought: false, client: false },
    { uncought: true, detail: { dataModel: 'Zovir' } },
  ])
  expect(JSON.stringify(stats.exceptions)).not.toContain('Ada')
  await recorder.save()
})

test.each([
  ['query', {}, 'missing category'],
  ['query', { category: 'users' }, 'no filter set'],
  ['query', { category: 'users', filter: { apps: 'shop', from: 1, to: 2 } }, 'bad compareWith'],
  ['setAlert', { appId: 'shop' }, 'Missing alertId'],
] as const)('"%s" with %j is refused before it leaves', async (command, data, reason) => {
  const { open, service } = await openCloud()
  await expect(open().ask(command, data)).rejects.toThrow(reason)
  expect(service.requests).toEqual([])
})

test('a query for one app is sent as one for several', async () => {
  const { open, service } = await openCloud()
  const filter = { apps: 'shop', from: 1, to: 2, compareWith: { build: 'b' } }
  // Only the request counts here, so a refusal by the service is ignored.
  await open()
    .ask('query', { category: 'users', filter })
    .catch(() => undefined)
  expect(JSON.parse(String(service.requests[0]!.body))).toEqual({
    category: 'users',
    filter: { ...filter, apps: ['shop'] },
    params: {},
  })
})
