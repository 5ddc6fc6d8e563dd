// Browsers that show a session which runs here on the server. Several of them can share one session: its owner, and
// guests who came with a token that the application gave out.

import type { Socket } from 'socket.io'
import { generateUID36, isGuid } from '../common/ids'
import type { ClientEvent, CookieMap } from '../common/protocol'
import { isRecord } from '../common/values'
import type { AppWorker } from './worker'
import type { WorkerPool } from './workerPool'

/** How long a session waits for a browser that went away, by a reload or a lost connection. */
const ABANDONED_AFTER = 5 * 60_000
/** How many wait at most. The oldest ends first, or whoever opens and leaves thousands would fill the memory. */
const MOST_ABANDONED = 1000

interface OnlineSession {
  worker: AppWorker
  owner: string
  /** Clients that may join: the owner and the guests who showed a token. */
  admitted: Set<string>
  tokens: Set<string>
  /** By an id of their own: a duplicated tab has the same client id as the first. */
  connections: Map<string, Socket>
  /** The application knows it: a browser's start has reached it. */
  started: boolean
  ending?: NodeJS.Timeout
}

export interface ClientIds {
  sid: string
  cid: string
}

/** A browser that has joined a session. */
interface Connection extends ClientIds {
  id: string
}

export class Renderers {
  private readonly sessions = new Map<string, OnlineSession>()
  /** Ids of those that no browser shows, the oldest first. */
  private readonly abandoned = new Set<string>()

  constructor(
    private readonly workers: WorkerPool,
    /** Where a browser gets ids for a new session. */
    private readonly startAddress: string,
  ) {}

  /** Ids for a browser that opens the page: of a new session, or of the one that the token lets it join. */
  admit(sid: string | null, token: string | null): ClientIds {
    const cid = generateUID36()
    const session = sid === null ? undefined : this.sessions.get(sid)
    // A token opens the door once.
    if (!sid || !token || !session?.tokens.delete(token)) return { sid: generateUID36(), cid }
    session.admitted.add(cid)
    return { sid, cid }
  }

  worker(sid: string): AppWorker | undefined {
    return this.sessions.get(sid)?.worker
  }

  accept(socket: Socket, remoteAddress: string, cookies: CookieMap): void {
    let joining: Promise<Connection | null> = Promise.resolve(null)
    socket.once('asid', (message: unknown) => {
      joining = this.join(socket, message)
      joining.then(
        // The page starts anew, with ids of its own.
        (ids) => ids ?? socket.emit('redirect', this.startAddress),
        () => socket.disconnect(true),
      )
    })
    socket.on('appmsg', (message: unknown) => {
      // What comes while the session is being found waits for it, in order.
      joining.then((ids) => ids && this.forward(ids, message, remoteAddress, cookies)).catch(() => undefined)
    })
    socket.on('disconnect', () => {
      joining.then((ids) => ids && this.leave(ids)).catch(() => undefined)
    })
  }

  /** Commands of a session for all its browsers, or for the one named by `cidr`. */
  deliver(sid: string, cidr: string | undefined, commands: unknown): void {
    const session = this.sessions.get(sid)
    if (!session) return
    const receivers = cidr ? [session.connections.get(cidr)] : session.connections.values()
    for (const socket of receivers) socket?.emit('appmsg', { content: commands })
  }

  addToken(sid: string, token: string): void {
    this.sessions.get(sid)?.tokens.add(token)
  }

  /** The application has ended the session. */
  ended(sid: string): void {
    const session = this.sessions.get(sid)
    if (!session) return
    session.worker.sessions -= 1
    this.forget(sid, session)
  }

  /** The server stops. */
  endAll(): void {
    for (const sid of this.sessions.keys()) this.end(sid)
  }

  /** The sessions of a lost process begin anew when their browsers connect again. */
  workerLost(worker: AppWorker): void {
    for (const [sid, session] of this.sessions) if (session.worker === worker) this.forget(sid, session)
  }

  private forget(sid: string, session: OnlineSession): void {
    clearTimeout(session.ending)
    this.sessions.delete(sid)
    this.abandoned.delete(sid)
    for (const socket of session.connections.values()) socket.disconnect(true)
  }

  private forward(ids: Connection, message: unknown, remoteAddress: string, cookies: CookieMap): void {
    const session = this.sessions.get(ids.sid)
    if (!session || !isRecord(message) || !Array.isArray(message.events)) return
    const content = message.events.filter(isRecord) as unknown as ClientEvent[]
    // A page that reloads still says goodbye, maybe to a session that has not begun yet.
    if (!session.started && content[0]?.id !== 'onStart') return
    session.started = true
    session.worker.send({
      type: 'appmsg',
      sid: ids.sid,
      cid: ids.id,
      content,
      master: ids.cid === session.owner,
      cookies,
      request: { remoteAddress },
    })
  }

  private async join(socket: Socket, message: unknown): Promise<Connection | null> {
    if (!isRecord(message)) return null
    const { sid, cid } = message
    if (typeof sid !== 'string' || typeof cid !== 'string' || !isGuid(sid) || !isGuid(cid)) return null
    const worker = await this.workers.whenRunning()
    if (!worker) throw new Error('No process runs the application')
    const session = this.sessions.get(sid) ?? this.begin(sid, cid, worker)
    if (!session.admitted.has(cid)) return null
    clearTimeout(session.ending)
    this.abandoned.delete(sid)
    const id = generateUID36()
    session.connections.set(id, socket)
    return { sid, cid, id }
  }

  private begin(sid: string, owner: string, worker: AppWorker): OnlineSession {
    worker.sessions += 1
    const session: OnlineSession = {
      worker,
      owner,
      admitted: new Set([owner]),
      tokens: new Set(),
      connections: new Map(),
      started: false,
    }
    this.sessions.set(sid, session)
    return session
  }

  private leave({ sid, id }: Connection): void {
    const session = this.sessions.get(sid)
    if (!session?.connections.delete(id) || session.connections.size > 0) return
    session.ending = setTimeout(() => this.end(sid), ABANDONED_AFTER)
    this.abandoned.add(sid)
    const [oldest] = this.abandoned
    if (oldest && this.abandoned.size > MOST_ABANDONED) this.end(oldest)
  }

  private end(sid: string): void {
    this.worker(sid)?.send({ type: 'dcas', sid })
    this.ended(sid)
  }
}
