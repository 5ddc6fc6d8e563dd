// Browsers that show a session which runs here on the server. Several of them can share one session: its owner, and
// guests who came with a token that the application gave out.

import { msgTypeMap, OWNER } from '../../common/hostProtocol'
import type { Socket } from 'socket.io'
import { generateUID36 } from '../../common/ids'
import { networkOf } from '../../common/networks'
import type { ClientEvent, CookieMap } from '../../common/protocol'
import { isSameSecret } from '../../common/sameSecret'
import { isRecord } from '../../common/values'
import { Budget } from '../limits/budget'
import { Crowd } from '../limits/crowd'
import { FairTurns } from '../limits/fairTurns'
import type { AppWorker } from '../processes/worker'
import type { WorkerPool } from '../processes/workerPool'
import { isOver, ownerId, purposeOf } from './sessionIds'

/** How long a session waits for a browser that went away, by a reload or a lost connection. */
const ABANDONED_AFTER = 5 * 60_000
/**
 * So many sessions wait at most, and the oldest ends first. Otherwise whoever opens and leaves thousands would fill the
 * memory.
 */
const MOST_ABANDONED = 1000
/** Milliseconds from the start of one session to the next in the same process. Each keeps it busy, while others wait. */
const START_PAUSE = 100
/** Sessions that may be open from one network at a time. Each takes as much memory as many phones. */
const MOST_OF_NETWORK = 200
/**
 * A moving finger makes some hundreds of events a second, and a slow network can bring those of many seconds at once.
 */
const EVENTS = { most: 10_000, perSecond: 1000 }
/**
 * How often a browser may begin a session anew, as a page does that is loaded again. Each time it is shown everything, which takes
 * the process as long as hundreds of other events.
 */
const STARTS = { most: 10, perSecond: 0.2 }
/** An editor sends its whole text with each key. */
const CHARACTERS = { most: 4 * 1024 * 1024, perSecond: 1024 * 1024 }

interface OnlineSession {
  worker: AppWorker
  purpose: string
  /** From where it was opened. */
  remoteAddress: string
  /** Tokens that each let one guest in. */
  tokens: Set<string>
  /** The browsers of the guests that are in, by their client ids. */
  guests: Map<string, string>
  /** How often each browser that has joined may still begin anew. */
  browsers: Map<string, Budget>
  /** The browsers' sockets, each under an id of its own: a duplicated tab has the same client id as the first. */
  connections: Map<string, Socket>
  /** Those of the owner. */
  owners: Set<string>
  /** A browser's start has reached the application, so that it knows the session. */
  started: boolean
  ending?: NodeJS.Timeout
}

export interface ClientIds {
  sid: string
  cid: string
}

/** A browser that has joined a session. */
interface Connection {
  id: string
  sid: string
  isOwner: boolean
  events: Budget
  starts: Budget
}

export class Renderers {
  private readonly sessions = new Map<string, OnlineSession>()
  /** Ids of the sessions that no browser shows, the oldest first. */
  private readonly abandoned = new Set<string>()
  private readonly starts = new FairTurns((goOn) =>
    setTimeout(goOn, START_PAUSE / Math.max(1, this.workers.sessions().length)),
  )
  private readonly crowd = new Crowd(MOST_OF_NETWORK)

  constructor(
    private readonly workers: WorkerPool,
    /** The address where a browser gets ids for a new session of this purpose. */
    private readonly startOf: (purpose: string) => string,
    /** All hosts behind one balancer know it, since any of them may get the browser's next request. */
    private readonly secret: string,
  ) {}

  /**
   * Ids for a browser that opens the page: of a new session, or of the one that the token lets it join. `purpose`: what the
   * new one is asked to show in place of the app, as a query.
   */
  admit(browser: string, asked: string | null, token: string | null, purpose = ''): ClientIds {
    const session = this.sessions.get(asked ?? '')
    // A token is used up once it has let somebody in.
    if (asked && token && session?.tokens.delete(token)) {
      const cid = generateUID36()
      session.guests.set(cid, browser)
      return { sid: asked, cid }
    }
    const sid = generateUID36()
    return { sid, cid: ownerId(this.secret, sid, browser, purpose) }
  }

  /** The process of the session, if this browser shows it. */
  workerFor(sid: string, browser: string): AppWorker | undefined {
    const session = this.sessions.get(sid)
    return session?.browsers.has(browser) ? session.worker : undefined
  }

  accept(socket: Socket, browser: string, remoteAddress: string, cookies: CookieMap): void {
    let joining: Promise<Connection | null> = Promise.resolve(null)
    socket.once('asid', (message: unknown) => {
      limitCharacters(socket)
      joining = this.join(socket, browser, remoteAddress, message)
      joining.then(
        // Without ids the page starts anew, and gets its own.
        (ids) => ids ?? socket.emit('redirect', this.startOf(purposeOf(message))),
        () => socket.disconnect(true),
      )
    })
    socket.on('appmsg', (message: unknown) => {
      // Messages that arrive while the session is being found wait for it, in order.
      joining.then((ids) => ids && this.forward(ids, message, remoteAddress, cookies)).catch(() => undefined)
    })
    socket.on('disconnect', () => {
      joining.then((ids) => ids && this.leave(ids)).catch(() => undefined)
    })
  }

  /** Commands of a session for all its browsers, or for those named by `cidr`. */
  deliver(sid: string, cidr: string | undefined, commands: unknown): void {
    const session = this.sessions.get(sid)
    if (!session) return
    for (const id of receivers(session, cidr))
      session.connections.get(id)?.emit('appmsg', { content: commands })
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
    this.crowd.remove(session.remoteAddress)
    this.sessions.delete(sid)
    this.abandoned.delete(sid)
    for (const socket of session.connections.values()) socket.disconnect(true)
  }

  private forward(ids: Connection, message: unknown, remoteAddress: string, cookies: CookieMap): void {
    const session = this.sessions.get(ids.sid)
    if (!session || !isRecord(message) || !Array.isArray(message.events)) return
    if (isOver(session.purpose)) {
      this.end(ids.sid)
      return
    }
    const content = message.events.filter(isRecord) as unknown as ClientEvent[]
    const isStart = content[0]?.id === 'onStart'
    if (!ids.events.take(message.events.length) || (isStart && !mayStart(ids))) {
      session.connections.get(ids.id)?.disconnect(true)
      return
    }
    // A page that reloads still says goodbye, maybe to a session that has not begun yet.
    if (!session.started && !isStart) return
    session.started = true
    session.worker.send({
      type: 'appmsg',
      sid: ids.sid,
      cid: ids.id,
      content,
      master: ids.isOwner,
      cookies,
      request: { remoteAddress, query: Object.fromEntries(new URLSearchParams(session.purpose)) },
    })
  }

  private async join(
    socket: Socket,
    browser: string,
    remoteAddress: string,
    message: unknown,
  ): Promise<Connection | null> {
    if (!isRecord(message) || browser === '') return null
    const { sid, cid } = message
    if (typeof sid !== 'string' || typeof cid !== 'string') return null
    const purpose = purposeOf(message)
    if (isOver(purpose)) return null
    const isOwner = isSameSecret(cid, ownerId(this.secret, sid, browser, purpose))
    if (!isOwner && this.sessions.get(sid)?.guests.get(cid) !== browser) return null
    if (isOwner && !this.sessions.has(sid)) await this.begin(sid, purpose, socket, remoteAddress)
    const session = this.sessions.get(sid)
    if (!session) return null
    clearTimeout(session.ending)
    this.abandoned.delete(sid)
    const id = generateUID36()
    session.connections.set(id, socket)
    if (isOwner) session.owners.add(id)
    const starts = session.browsers.get(browser) ?? new Budget(STARTS.most, STARTS.perSecond)
    session.browsers.set(browser, starts)
    return { id, sid, isOwner, events: new Budget(EVENTS.most, EVENTS.perSecond), starts }
  }

  private async begin(sid: string, purpose: string, socket: Socket, remoteAddress: string): Promise<void> {
    await this.starts.take(remoteAddress, () => socket.connected)
    const worker = await this.workers.whenRunning()
    if (!worker) throw new Error('No process runs the application')
    // The browser may have gone meanwhile, or another tab of it has begun the session.
    if (!socket.connected || this.sessions.has(sid)) return
    this.makeRoom(remoteAddress)
    this.crowd.add(remoteAddress)
    worker.sessions += 1
    this.sessions.set(sid, {
      worker,
      purpose,
      remoteAddress,
      tokens: new Set(),
      guests: new Map(),
      browsers: new Map(),
      connections: new Map(),
      owners: new Set(),
      started: false,
    })
  }

  /** Ends a session that a browser has left. Fails when there is none. */
  private makeRoom(remoteAddress: string): void {
    if (this.crowd.hasRoom(remoteAddress)) return
    const network = networkOf(remoteAddress)
    const isOfNetwork = (sid: string): boolean =>
      networkOf(this.sessions.get(sid)?.remoteAddress ?? '') === network
    const left = [...this.abandoned].find(isOfNetwork)
    if (!left) throw new Error('Too many sessions are open in this network')
    this.end(left)
  }

  private leave({ sid, id }: Connection): void {
    const session = this.sessions.get(sid)
    session?.owners.delete(id)
    if (!session?.connections.delete(id)) return
    // A page that has lost its connection couldn't say it.
    if (session.started)
      session.worker.send({ type: 'appmsg', sid, cid: id, content: [{ id: 'onTerminate' }] })
    if (session.connections.size > 0) return
    session.ending = setTimeout(() => this.end(sid), ABANDONED_AFTER)
    this.abandoned.add(sid)
    const [oldest] = this.abandoned
    if (oldest && this.abandoned.size > MOST_ABANDONED) this.end(oldest)
  }

  private end(sid: string): void {
    this.sessions.get(sid)?.worker.send({ type: msgTypeMap.deleteChildAppSession, sid })
    this.ended(sid)
  }
}

function receivers({ connections, owners }: OnlineSession, cidr: string | undefined): Iterable<string> {
  if (cidr === OWNER) return owners
  return cidr ? [cidr] : connections.keys()
}

function mayStart({ starts }: Connection): boolean {
  if (starts.take(1)) return true
  // Whoever loads his page again and again would otherwise never see it.
  starts.take(-1)
  return false
}

function limitCharacters(socket: Socket): void {
  const characters = new Budget(CHARACTERS.most, CHARACTERS.perSecond)
  socket.conn.on('packet', ({ data }: { data?: string }) => {
    if (!characters.take(data?.length ?? 0)) socket.conn.close(true)
  })
}
