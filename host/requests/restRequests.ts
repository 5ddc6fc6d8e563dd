// HTTP requests that the application answers: uploads and its own REST interface.

import type { IncomingMessage, ServerResponse } from 'node:http'
import type { FileHandle } from 'node:fs/promises'
import { open } from 'node:fs/promises'
import { resolve, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { RestAnswer } from '../../common/hostProtocol'
import type { HostRequest } from '../../common/protocol'
import { base64ToBuffer } from '../../common/buffers'
import { generateUID36 } from '../../common/ids'
import type { HostAnswer, Say } from '../answers'
import { logOfPhone } from '../log'
import { TooLargeError } from './temporaryFiles'
import { cookiesOf } from '../sessions/browserCookie'
import type { Uploads } from './uploads'
import type { AppWorker } from '../processes/worker'
import type { WorkerPool } from '../processes/workerPool'

const ANSWER_TIMEOUT = 60_000
/** Most bytes of documents that a program sends at once. Reading them holds up the process. */
const MOST_ASKED = 1024 * 1024
/** Users read the texts of these answers beside the field with which they sent a file. */
const RESTARTING = { code: 503, text: 'Il server si sta riavviando. Riprova tra poco.' } as const

/** The answer may repeat what a stranger has sent. A page must not run it as a script. */
const TEXT = { 'content-type': 'text/plain; charset=utf-8', 'x-content-type-options': 'nosniff' }

interface WaitingRequest {
  worker: AppWorker
  response: ServerResponse
  timer: NodeJS.Timeout
}

export class RestRequests {
  /** The requests of each session in their order, which is the order of its answers. */
  private readonly waiting = new Map<string, WaitingRequest[]>()

  constructor(
    private readonly workers: WorkerPool,
    /** Finds the process that runs the session, if the request may reach it. */
    private readonly findWorker: (sid: string, request: IncomingMessage) => AppWorker | undefined,
    private readonly uploads: Uploads,
    /** The folder of the files that the application may answer with. */
    private readonly fileRoot: string,
    private readonly say: Say = (answer) => answer,
  ) {}

  async handle(
    request: IncomingMessage,
    response: ServerResponse,
    query: URLSearchParams,
    remoteAddress: string,
  ): Promise<void> {
    const asked = query.get('sid')
    const worker = asked === null ? this.workers.leastBusy() : this.findWorker(asked, request)
    if (!worker) {
      // An upload belongs to a session that runs. Without one the file isn't even received.
      if (asked === null) this.refuse(response, RESTARTING.code, RESTARTING.text)
      else this.refuse(response, 404, 'La sessione è finita. Ricarica la pagina.')
      return
    }
    await this.pass(response, { sid: asked ?? generateUID36(), worker }, async () => ({
      ...(await this.uploads.receive(request, remoteAddress)),
      // Of a name that comes twice the first value counts, as it has here. Otherwise the application could take the request for
      // something else, and never answer.
      query: Object.fromEntries([...query].toReversed()),
      remoteAddress,
      cookies: cookiesOf(request),
    }))
  }

  /** Asks the web API, in a session that is only opened for that. */
  async ask(request: IncomingMessage, response: ServerResponse, about: HostRequest): Promise<void> {
    const worker = this.workers.leastBusy()
    if (!worker) {
      this.refuse(response, RESTARTING.code, RESTARTING.text)
      return
    }
    await this.pass(response, { sid: generateUID36(), worker }, async () => ({
      ...about,
      body: await this.uploads.receiveText(request, about.remoteAddress ?? '', MOST_ASKED),
    }))
  }

  /** Gives the session what `receive` brings, and the sender its answer. */
  private async pass(
    response: ServerResponse,
    { sid, worker }: { sid: string; worker: AppWorker },
    receive: () => Promise<HostRequest>,
  ): Promise<void> {
    try {
      const { cookies, ...request } = await receive()
      this.wait(sid, worker, response)
      if (!worker.send({ type: 'appmsg', sid, content: [], request, cookies })) this.answerLost(sid)
    } catch (error) {
      if (error instanceof TooLargeError) {
        this.refuse(response, 413, error.answer)
        return
      }
      logOfPhone(`Request not received: ${String(error)}`)
      this.refuse(response, 400, 'I dati non sono arrivati per intero. Riprova.')
    }
  }

  answer(sid: string, answer: RestAnswer): void {
    const queue = this.waiting.get(sid)
    const next = queue?.shift()
    if (queue?.length === 0) this.waiting.delete(sid)
    // The request has timed out and been answered. Its late answer still takes its place in the order, or the session's
    // next request would get it.
    if (!next || next.response.writableEnded) return
    clearTimeout(next.timer)
    // A file may be gone, and a header may have signs that none can have.
    this.send(next.response, answer).catch((error: unknown) => {
      logOfPhone(`Answer not sent: ${String(error)}`)
      this.refuse(next.response, 500, 'La risposta non si può inviare.')
    })
  }

  private async send(response: ServerResponse, { code, text, options }: RestAnswer): Promise<void> {
    if (options?.type === 'file') await this.sendFile(response, code, text, options.headers)
    else if (options?.type === 'buffer') {
      response.writeHead(code, { 'content-type': 'application/octet-stream', ...named(options.headers) })
      response.end(base64ToBuffer(text))
    } else answerText(response, code, text, options?.headers)
  }

  private refuse(response: ServerResponse, code: number, answer: HostAnswer): void {
    answerText(response, code, this.say(answer))
  }

  private answerLost(sid: string): void {
    this.answer(sid, { code: RESTARTING.code, text: this.say(RESTARTING.text) })
  }

  /** The process is gone, so nobody would answer its requests. */
  workerLost(worker: AppWorker): void {
    for (const [sid, queue] of this.waiting) while (queue[0]?.worker === worker) this.answerLost(sid)
  }

  private wait(sid: string, worker: AppWorker, response: ServerResponse): void {
    const timer = setTimeout(() => {
      logOfPhone('A REST request got no answer in time')
      this.refuse(response, 504, 'Il server non ha risposto in tempo. Riprova.')
    }, ANSWER_TIMEOUT)
    const queue = this.waiting.get(sid)
    if (queue) queue.push({ worker, response, timer })
    else this.waiting.set(sid, [{ worker, response, timer }])
  }

  private async sendFile(
    response: ServerResponse,
    code: number,
    path: string,
    headers: Record<string, string> = {},
  ): Promise<void> {
    if (!resolve(path).startsWith(this.fileRoot + sep)) throw new Error('outside the files of the app')
    const file: FileHandle = await open(path)
    try {
      const { size } = await file.stat()
      response.writeHead(code, {
        'content-type': 'application/octet-stream',
        ...named(headers),
        'content-length': size,
      })
      await pipeline(file.createReadStream(), response)
    } finally {
      await file.close()
    }
  }
}

/** The headers with names in small letters, as those that this process adds. Otherwise both would be sent. */
function named(headers: Record<string, string> = {}): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]))
}

function answerText(
  response: ServerResponse,
  code: number,
  text: string,
  headers: Record<string, string> = {},
): void {
  if (response.headersSent) {
    response.destroy()
    return
  }
  response.writeHead(code, { ...TEXT, ...named(headers) }).end(text)
}
