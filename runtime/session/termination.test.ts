/*
 * Ends sessions by the app, by the closing of the page and by silence, and checks what is closed,
 * sent and told to the host. Most tests first run `start`, which sends the renderer's opening
 * event through the ordinary message intake, because the timeout counts only for a session that is
 * running. The last test needs no start, only two sessions that share one file driver.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { openSession } from '../../test/support/session'
import type { TestSession } from '../../test/support/session'
import type { FileDriver } from '../fs/driver'
import { timer, screenOf } from '../view/design'
import { processAppMessage } from '../entry/messageIntake'

class Page extends screenOf('Page', { clock: timer({ interval: 5 }) }) {
  override onClose(): boolean {
    return false
  }
}

afterEach(() => void vi.useRealTimers())

function start({ application }: TestSession, sid = 'S1'): void {
  processAppMessage(application, { sid, content: [{ id: 'onStart' }] })
}

test('the app may refuse to end, unless it is forced; then everything it held is closed', async () => {
  const opened = openSession()
  const { session, sent } = opened
  start(opened)
  const database = { closeConnection: vi.fn<() => Promise<void>>() }
  session.defaultInstance.set('Shop', database)
  const page = session.show(Page)
  page.clock.enabled = true
  // Takes away the commands sent so far, so that the last comparison sees only those of the
  // ending.
  await sent()
  session.onTerminate = () => Promise.resolve(false)
  expect(await session.terminate()).toBe(false)
  expect(page.isOpen).toBe(true)
  expect(await session.terminate({ force: true, skipClose: true })).toBe(true)
  // The session is terminating already, so even force gets false, and the database is closed just
  // once.
  expect(await session.terminate({ force: true })).toBe(false)
  expect(page.clock.enabled).toBe(false)
  expect(database.closeConnection).toHaveBeenCalledTimes(1)
  expect(await sent()).toEqual([
    { id: 'closeView', cnt: { id: page.id } },
    { id: 'terminate', cnt: { skipClose: true } },
  ])
})

test('a page that closes ends its session before the next turn', () => {
  const opened = openSession()
  start(opened)
  processAppMessage(opened.application, { sid: 'S1', content: [{ id: 'onTerminate' }] })
  // There is no await before this: without an `onTerminate` hook, `terminate` reaches its end in
  // the same turn.
  expect(opened.session.terminating).toBe(true)
})

test('a session ends after the set time without messages, and the host hears of it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const opened = openSession({ offline: false })
  const { application, session, toHost } = opened
  start(opened)
  expect(session.sessionTimeout).toBe(60_000)
  // The 60,000 is only reported. No timer runs until the app sets a time.
  await vi.advanceTimersByTimeAsync(100_000)
  expect(session.terminating).toBe(false)
  session.sessionTimeout = 30_000
  await vi.advanceTimersByTimeAsync(20_000)
  processAppMessage(application, { sid: 'S1', content: [{ id: 'onResize' }] })
  await vi.advanceTimersByTimeAsync(20_000)
  expect(session.terminating).toBe(false)
  // The message came at 20,000 and began the 30,000 anew. So 20,000 + 10,100 reaches the timeout
  // and the 100 more after which the host is told.
  await vi.advanceTimersByTimeAsync(10_100)
  expect(session.terminating).toBe(true)
  expect(toHost.at(-1)).toEqual({ type: 'delses', sid: 'S1' })
})

test('each session deletes its own temporary files', async () => {
  const deleted: string[] = []
  const { application, session } = openSession({ offline: false })
  application.fileDriver = {
    getFilePublicUrl: ({ path }) => path,
    createFile: () => Promise.resolve(),
    fileExists: () => Promise.resolve(true),
    deleteFile: ({ path }) => Promise.resolve(void deleted.push(path)),
  } as Partial<FileDriver> as FileDriver
  const other = application.createSession('S2')
  await session.fs.file('mine', 'temp').create()
  await other.fs.file('theirs', 'temp').create()
  await session.terminate()
  await session.sleep(0)
  expect(deleted).toEqual(['mine'])
})
