// Sessions of the application that have a name and show nothing to anybody. Each runs in one process of this host, and
// begins anew in another one when that process is lost.

import { msgTypeMap } from '../../common/hostProtocol'
import type { ServerSessionCommand } from '../../common/hostProtocol'
import type { HostRequest } from '../../common/protocol'
import { generateUID36 } from '../../common/ids'
import { log } from '../log'
import type { AppWorker } from '../processes/worker'
import type { WorkerPool } from '../processes/workerPool'

interface ServerSession {
  sid: string
  /** Missing while a process is being found for the session. */
  worker?: AppWorker
  request: HostRequest | undefined
}

export class ServerSessions {
  private readonly sessions = new Map<string, ServerSession>()

  constructor(private readonly workers: WorkerPool) {}

  handle(asking: AppWorker, command: ServerSessionCommand): void {
    const { name } = command
    const known = this.sessions.get(name)
    if (command.cmd === 'running') {
      const content = { cbId: command.cbId, running: known !== undefined }
      asking.send({ type: 'appmsg', sid: command.sid, content: [{ id: 'serverSessionCB', content }] })
    } else if (command.cmd === 'start') {
      if (!known) this.start(name, command.request)
    } else if (known) {
      this.end(name, known)
    }
  }

  start(name: string, request?: HostRequest): void {
    this.begin(name, { sid: generateUID36(), request })
  }

  /** These sessions may go on for ever, and would keep the host from stopping. */
  endAll(): void {
    for (const [name, session] of this.sessions) this.end(name, session)
  }

  /** The application has ended the session. */
  ended(sid: string): void {
    for (const [name, session] of this.sessions) if (session.sid === sid) this.sessions.delete(name)
  }

  workerLost(worker: AppWorker): void {
    for (const [name, session] of this.sessions)
      if (session.worker === worker) this.begin(name, { sid: generateUID36(), request: session.request })
  }

  private end(name: string, { worker, sid }: ServerSession): void {
    this.sessions.delete(name)
    worker?.send({ type: msgTypeMap.deleteChildAppSession, sid })
  }

  private begin(name: string, session: ServerSession): void {
    this.sessions.set(name, session)
    this.place(name, session).catch((error: unknown) =>
      log('ERROR', `The server session ${name} didn't start: ${String(error)}`),
    )
  }

  private async place(name: string, session: ServerSession): Promise<void> {
    // Nobody else would start the session again.
    const worker = await this.workers.untilRunning()
    if (!worker || this.sessions.get(name) !== session) return
    session.worker = worker
    const { sid, request } = session
    worker.send({ type: 'appmsg', sid, serverSession: name, request, content: [{ id: 'onStart' }] })
  }
}
