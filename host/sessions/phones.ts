// The phones' synchronisation sockets. Each socket has one session of its own in one of the worker processes; which
// one is decided here and by nothing that a phone sends.

import type { Socket } from 'socket.io'
import type { MessageToApp, SyncContent } from '../../common/hostProtocol'
import { generateUID36 } from '../../common/ids'
import { isRecord } from '../../common/values'
import { logOfPhone } from '../log'
import { WrittenText } from '../limits/sockets'
import type { WorkerPool } from '../processes/workerPool'
import type { AppWorker } from '../processes/worker'

/** What a phone may send; everything else is this server's alone. */
const PHONE_MESSAGES = new Set(['connect', 'msg', 'ack', 'sync', 'topicsChg', 'language', 'perfLog', 'ping'])

/**
 * Milliseconds for the answer to "connect". A phone that waits longer gives up for good; one that is cut off before
 * comes back.
 */
const ANSWER_LIMIT = 20_000

/** Characters that take seconds over a thin line. */
const LONG = 4000

interface Phone {
  socket: Socket
  worker: AppWorker
  /** Runs until the application has answered the "connect". */
  unanswered: NodeJS.Timeout
}

export class Phones {
  private readonly phones = new Map<string, Phone>()

  constructor(private readonly workers: WorkerPool) {}

  /** Takes over a socket with the first envelope it sends. */
  accept(socket: Socket, remoteAddress: string): void {
    let sid = ''
    let opened: Promise<void> | undefined
    socket.on('sync', (envelope: unknown) => {
      const content = phoneContent(envelope)
      if (!content) return
      // The phone asks whether its line still leads here. However busy the application is, that has an answer.
      if (content.id === 'ping') {
        socket.emit('sync', { sid: { sidsrv: sid }, cnt: { id: 'pong' } })
        return
      }
      if (content.id !== 'connect') {
        // Phones send their first commands without waiting for the answer to "connect".
        opened?.then(() => this.forward(sid, content)).catch(() => socket.disconnect(true))
      } else if (!opened) {
        // A second "connect" on the same socket would hand the session to somebody else.
        sid = generateUID36()
        // While they come the line says nothing else, and the phone would take it for a dead one.
        socket.conn.on('packetCreate', ({ data }: { data?: unknown }) => {
          if (typeof data === 'string' && data.length > LONG)
            socket.emit('sync', { sid: { sidsrv: sid }, cnt: { id: 'coming', params: data.length } })
        })
        opened = this.open(sid, socket, content, remoteAddress).catch((error: unknown) => {
          logOfPhone(`A phone was not served: ${String(error)}`)
          socket.disconnect(true)
        })
      }
    })
    // Last words arrive together with the end, and come first.
    socket.on('disconnect', () => opened?.then(() => this.close(sid)))
  }

  /** The process that has the phone's session. */
  worker(sid: string): AppWorker | undefined {
    return this.phones.get(sid)?.worker
  }

  /** Sends a message of the application to its phone. `text`: all of it, as the phone gets it. */
  deliver(sid: string, id: string, text: string): void {
    const phone = this.phones.get(sid)
    if (!phone) return
    clearTimeout(phone.unanswered)
    if (id === 'disconnect') phone.socket.disconnect(true)
    else phone.socket.emit('sync', new WrittenText(text))
  }

  /** The process has ended. Its phones lose their sockets, and come back by themselves to another process. */
  workerLost(worker: AppWorker): void {
    for (const [sid, phone] of this.phones) {
      if (phone.worker !== worker) continue
      clearTimeout(phone.unanswered)
      this.phones.delete(sid)
      phone.socket.disconnect(true)
    }
  }

  private async open(
    sid: string,
    socket: Socket,
    content: SyncContent,
    remoteAddress: string,
  ): Promise<void> {
    const worker = await this.workers.whenRunning()
    // The phone may have gone meanwhile.
    if (!socket.connected) return
    const message: MessageToApp = {
      type: 'sync',
      sid: { sidsrv: sid },
      cnt: content,
      request: { remoteAddress },
    }
    if (!worker?.send(message)) throw new Error('No process runs the application')
    worker.sessions += 1
    const unanswered = setTimeout(() => {
      logOfPhone(`Process ${worker.index} did not answer a phone in time`)
      socket.disconnect(true)
    }, ANSWER_LIMIT)
    this.phones.set(sid, { socket, worker, unanswered })
  }

  private forward(sid: string, content: SyncContent): void {
    const phone = this.phones.get(sid)
    // The message is lost. The phone has to begin anew, or it would wait for an answer for ever.
    if (phone && !phone.worker.send({ type: 'sync', sid: { sidsrv: sid }, cnt: content }))
      phone.socket.disconnect(true)
  }

  private close(sid: string): void {
    const phone = this.phones.get(sid)
    if (!phone) return
    clearTimeout(phone.unanswered)
    this.phones.delete(sid)
    phone.worker.sessions -= 1
    phone.worker.send({ type: 'sync', sid: { sidsrv: sid }, cnt: { id: 'disconnect' } })
  }
}

/** The envelope's content, without anything that only this server may say. */
function phoneContent(envelope: unknown): SyncContent | null {
  const content = isRecord(envelope) ? envelope.cnt : null
  if (!isRecord(content) || typeof content.id !== 'string' || !PHONE_MESSAGES.has(content.id)) return null
  return { id: content.id, params: content.params }
}
