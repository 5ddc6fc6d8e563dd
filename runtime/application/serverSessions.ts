// Sessions for the cloud's own work, which goes on without any phone or browser. Some are opened for one piece of work;
// others have a name, and the hosting process keeps them running.

import { generateUID24, generateUID36 } from '../../common/ids'
import type { HostRequest } from '../../common/protocol'
import { isRecord } from '../../common/values'
import type { Application } from './application'
import type { Session } from '../session/session'

/** Runs the routine in a session of its own, and ends it afterwards. */
export async function inOwnSession<T>(
  application: Application,
  routine: (session: Session) => Promise<T>,
): Promise<T> {
  const session = application.createSession(generateUID36())
  session.isSS = true
  try {
    return await routine(session)
  } finally {
    application.deleteSession(session.id)
    await session.terminate({ force: true })
  }
}

/** Sessions with a name. Each runs once on a host, whose hosting process starts and ends it. */
export class SessionManager {
  private readonly callbacks = new Map<string, (running: boolean) => void>()

  constructor(private readonly application: Application) {}

  /** False when the session runs already. Nothing when there is no hosting process. */
  async startServerSession(app: Session, name: string, request?: HostRequest): Promise<boolean | undefined> {
    const running = await this.runningServerSession(app, name)
    if (running === undefined) return undefined
    if (running) {
      app.dttobj.addWarning('', 'A server session with the same name is already running')
      return false
    }
    this.application.sendToHost({ type: 'serverSession', cnt: { cmd: 'start', name, request } })
    return true
  }

  /** False when the session doesn't run. Nothing when there is no hosting process. */
  async stopServerSession(app: Session, name: string): Promise<boolean | undefined> {
    const running = await this.runningServerSession(app, name)
    if (running === undefined) return undefined
    if (!running) {
      app.dttobj.addWarning('', "Server session isn't running")
      return false
    }
    this.application.sendToHost({ type: 'serverSession', cnt: { cmd: 'stop', name } })
    return true
  }

  runningServerSession(app: Session, name: string): Promise<boolean | undefined> {
    const { application } = this
    if (application.isOffline()) {
      app.dttobj.addWarning('', 'Server sessions not supported in offline app')
      return Promise.resolve(undefined)
    }
    if (application.parentType === 'ide') {
      app.dttobj.addWarning('', 'Server sessions not supported in app launched by IDE')
      return Promise.resolve(undefined)
    }
    return new Promise((resolve) => {
      const cbId = generateUID24()
      this.callbacks.set(cbId, resolve)
      application.sendToHost({ type: 'serverSession', cnt: { cmd: 'running', name, cbId, sid: app.id } })
    })
  }

  /** The hosting process's answer. */
  serverSessionCB(response: unknown): void {
    if (!isRecord(response) || typeof response.cbId !== 'string') return
    this.callbacks.get(response.cbId)?.(response.running === true)
    this.callbacks.delete(response.cbId)
  }
}
