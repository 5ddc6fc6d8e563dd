import { expect, test } from 'vitest'
import type { MessageToHost } from '../../common/hostProtocol'
import { ServerSessions } from '../../host/sessions/serverSessions'
import type { AppWorker } from '../../host/processes/worker'
import type { WorkerPool } from '../../host/processes/workerPool'
import { openSession } from '../../test/support/session'
import type { TestSession } from '../../test/support/session'
import { inOwnSession } from './serverSessions'
import { Session } from '../session/session'
import { processAppMessage } from '../entry/messageIntake'

class Housekeeping extends Session {
  static readonly started: (string | undefined)[] = []

  override onStart(): void {
    if (this.isServerSession()) Housekeeping.started.push(this.sessionName)
  }
}

/** An application process and its host. */
function openHosted(): TestSession {
  const opened = openSession({
    offline: false,
    register: ({ classes }) => classes.register('Session', Housekeeping),
  })
  const { application } = opened
  application.parentType = 'master'
  application.logWriter = () => undefined
  const worker = {
    send(message: Parameters<AppWorker['send']>[0]) {
      if (message.type === 'appmsg') processAppMessage(application, message)
      if (message.type === 'dcas') application.deleteSession(message.sid)
      return true
    },
  } as unknown as AppWorker
  const host = new ServerSessions({ untilRunning: async () => worker } as unknown as WorkerPool)
  application.host = {
    send: (message: MessageToHost) => message.type === 'serverSession' && host.handle(worker, message.cnt),
    exit() {},
  }
  return opened
}

test('a session with a name runs once, until it is stopped', async () => {
  const { application, session } = openHosted()
  const { serverSessions } = application
  expect(await serverSessions.startServerSession(session, 'sweep')).toBe(true)
  expect(await serverSessions.startServerSession(session, 'sweep')).toBe(false)
  expect(Housekeeping.started).toEqual(['sweep'])
  expect(await serverSessions.stopServerSession(session, 'sweep')).toBe(true)
  expect(await serverSessions.runningServerSession(session, 'sweep')).toBe(false)
  expect([...application.sessionMap.values()]).toEqual([session])
})

test('work of the cloud’s own has a session for as long as it takes, also when it fails', async () => {
  const { application, session } = openHosted()
  const name = await inOwnSession(application, async (own) => {
    expect([own.hasInterface, application.sessionMap.size]).toEqual([false, 2])
    return own.id
  })
  expect(name).not.toBe(session.id)
  await expect(inOwnSession(application, () => Promise.reject(new Error('no')))).rejects.toThrow('no')
  expect([...application.sessionMap.values()]).toEqual([session])
})
