/*
 * Joins an application and the host's `ServerSessions` in one process, with plain objects where
 * messages would cross between processes. What the application sends about server sessions goes
 * straight to `host.handle`, and what the host sends comes back through `processAppMessage` or
 * `deleteSession`. The tests then look at `sessionMap` and at the names noted by `onStart`.
 * Sessions opened by `inOwnSession` are checked without any message to the host.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { HOUSEKEEPING } from '../../common/hostProtocol'
import type { MessageToHost } from '../../common/hostProtocol'
import { ServerSessions } from '../../host/sessions/serverSessions'
import type { AppWorker } from '../../host/processes/worker'
import type { WorkerPool } from '../../host/processes/workerPool'
import { openSession } from '../../test/support/session'
import type { TestSession } from '../../test/support/session'
import { inOwnSession } from './serverSessions'
import { Session } from '../session/session'
import { processAppMessage } from '../entry/messageIntake'

class WorkingSession extends Session {
  /**
   * Shared by all tests here and not emptied between them. The housekeeping test expects no entry
   * and the next one exactly one, so a name left behind would break them.
   */
  static readonly started: string[] = []

  override onStart(): void {
    WorkingSession.started.push(this.sessionName)
  }
}

/** An application process and its host. */
function openHosted(): TestSession & { readonly host: ServerSessions } {
  const opened = openSession({
    offline: false,
    register: ({ classes }) => classes.register('Session', WorkingSession),
  })
  const { application } = opened
  // With 'ide' the questions about server sessions would give undefined and never reach the host.
  application.parentType = 'master'
  application.logWriter = () => undefined
  const worker = {
    send(message: Parameters<AppWorker['send']>[0]) {
      if (message.type === 'appmsg') processAppMessage(application, message)
      if (message.type === 'dcas') application.deleteSession(message.sid)
      return true
    },
  } as unknown as AppWorker
  // Whichever app the host wants to have running, it gets this one worker.
  const host = new ServerSessions({ untilRunning: async () => worker } as unknown as WorkerPool)
  application.host = {
    send: (message: MessageToHost) => message.type === 'serverSession' && host.handle(worker, message.cnt),
    exit() {},
  }
  return { ...opened, host }
}

test('the host has an app do its housekeeping, again after a failure, and opens none of its screens', async () => {
  const { application, host } = openHosted()
  onTestFinished(() => void vi.restoreAllMocks())
  // Sleeping sessions wake at once, so a pause before another attempt can't hold up the test.
  vi.spyOn(Session.prototype, 'sleep').mockResolvedValue()
  // Only the first call fails, so a second call shows that the work was tried again.
  application.housekeeping = vi.fn(() => Promise.resolve()).mockRejectedValueOnce(new Error('No database'))
  host.start(HOUSEKEEPING)
  await vi.waitFor(() => expect(application.housekeeping).toHaveBeenCalledTimes(2))
  expect(WorkingSession.started).toEqual([])
})

test('a session with a name runs once, until it is stopped', async () => {
  const { application, session } = openHosted()
  const { serverSessions } = application
  expect(await serverSessions.startServerSession(session, 'sweep')).toBe(true)
  // The manager asks the host whether the name is running before it sends a start. Here the answer
  // is yes, so no second start goes out and `started` keeps its single entry.
  expect(await serverSessions.startServerSession(session, 'sweep')).toBe(false)
  expect(WorkingSession.started).toEqual(['sweep'])
  expect(await serverSessions.stopServerSession(session, 'sweep')).toBe(true)
  expect(await serverSessions.runningServerSession(session, 'sweep')).toBe(false)
  // Stopping has also removed the named session from the application; the one opened for the test
  // remains.
  expect([...application.sessionMap.values()]).toEqual([session])
})

test('work of the cloud’s own has a session for as long as it takes, also when it fails', async () => {
  const { application, session } = openHosted()
  const name = await inOwnSession(application, async (own) => {
    // Two sessions: the one opened for the test and the routine's own.
    expect([own.hasInterface, application.sessionMap.size]).toEqual([false, 2])
    return own.id
  })
  expect(name).not.toBe(session.id)
  // The error reaches the caller only after the session has been deleted and terminated, so the
  // map can be checked right afterwards.
  await expect(inOwnSession(application, () => Promise.reject(new Error('no')))).rejects.toThrow('no')
  expect([...application.sessionMap.values()]).toEqual([session])
})
