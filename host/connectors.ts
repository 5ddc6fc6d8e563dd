// Cloud connectors: programs on other machines that have joined this server, each under a name and with its own key. The
// application's commands to them pass here, and each gets exactly one answer, or the news that its connector has gone.

import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocketServer } from 'ws'
import type { WebSocket } from 'ws'
import { CONNECTOR_ADDRESS, MOST_MESSAGE_BYTES, REFUSALS } from '../common/connectorProtocol'
import type {
  ConnectorAnswer,
  ConnectorCommand,
  MessageFromConnector,
  MessageToConnector,
} from '../common/connectorProtocol'
import { msgTypeMap } from '../common/hostProtocol'
import { generateUID24 } from '../common/ids'
import { endWhenSilent } from '../common/liveSocket'
import { isSameSecret } from '../common/sameSecret'
import { asRecord, isRecord, parseJson } from '../common/values'
import { log } from './log'
import type { AppWorker } from './processes/worker'
import type { WorkerPool } from './processes/workerPool'

/** Anybody can cause such entries, as often as he likes. */
const OF_STRANGER = { sender: 'sockets' }

/** Who waits for an answer. */
interface Question {
  readonly worker: AppWorker
  readonly data: ConnectorCommand
}

interface Connector {
  readonly socket: WebSocket
  /** By the id that the application has given them. */
  readonly questions: Map<string, Question>
}

export class Connectors {
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: MOST_MESSAGE_BYTES })
  private readonly joined = new Map<string, Connector>()
  /** Tells a process from the one that ran before it. */
  private readonly processes = new WeakMap<AppWorker, string>()
  private isStopped = false

  /** `keys`: of all connectors that may join, by their names. */
  constructor(
    http: Server,
    private readonly keys: ReadonlyMap<string, string>,
    private readonly workers: Pick<WorkerPool, 'broadcast'>,
    private readonly say: typeof log = log,
  ) {
    http.on('upgrade', (request: IncomingMessage, line: Duplex, head: Buffer) => {
      if (!request.url?.startsWith(CONNECTOR_ADDRESS)) return
      const name = request.url.slice(CONNECTOR_ADDRESS.length)
      const refusal = this.refusal(name, request)
      if (this.isStopped) line.destroy()
      else if (refusal) {
        this.say('WARN', `A cloud connector was not let in: ${REFUSALS[refusal]}`, OF_STRANGER)
        line.on('error', () => undefined)
        // The other end may never close it.
        line.once('finish', () => line.destroy())
        line.end(`HTTP/1.1 ${refusal} Refused\r\nconnection: close\r\ncontent-length: 0\r\n\r\n`)
      } else this.server.handleUpgrade(request, line, head, (socket) => this.join(name, socket, request))
    })
  }

  /** Passes a command of the application on. */
  ask(worker: AppWorker, { conn, key, data }: Readonly<Record<string, unknown>>): void {
    if (!isRecord(data)) return
    const question = { worker, data }
    if (data.cmd === 'listCC' && data.app) {
      answer(question, { result: [...this.joined.keys()] })
      return
    }
    const connector = this.joined.get(String(conn))
    if (!connector) {
      answer(question, { error: `Cloud connector ${String(conn)} is not connected`, closed: true })
      return
    }
    const from = this.processes.get(worker) ?? generateUID24()
    this.processes.set(worker, from)
    const text = textOf({ type: 'remoteCmd', from, key, data })
    if (Buffer.byteLength(text) > MOST_MESSAGE_BYTES) {
      answer(question, { error: 'This is too much for one message to a cloud connector' })
      return
    }
    if (typeof data.cbid === 'string') connector.questions.set(data.cbid, question)
    connector.socket.send(text)
  }

  /** The process has ended. The connectors close what it has left open. */
  workerLost(worker: AppWorker): void {
    const from = this.processes.get(worker)
    if (!from) return
    this.processes.delete(worker)
    for (const { socket, questions } of this.joined.values()) {
      for (const [id, question] of questions) if (question.worker === worker) questions.delete(id)
      socket.send(textOf({ type: 'ended', from }))
    }
  }

  stop(): void {
    this.isStopped = true
    for (const { socket } of this.joined.values()) socket.terminate()
  }

  private refusal(name: string, { headers }: IncomingMessage): keyof typeof REFUSALS | undefined {
    const key = this.keys.get(name)
    if (key === undefined || !isSameSecret(headers.authorization ?? '', `Bearer ${key}`)) return 401
    // After a cut line a connector may come back before we have noticed anything. It tries again.
    return this.joined.has(name) ? 409 : undefined
  }

  private join(name: string, socket: WebSocket, { socket: line }: IncomingMessage): void {
    const connector: Connector = { socket, questions: new Map() }
    this.joined.set(name, connector)
    this.say('INFO', `The cloud connector ${name} has joined`)
    endWhenSilent(socket, line)
    socket.on('message', (text: Buffer) => take(connector, parseJson(text.toString())))
    socket.on('error', ({ message }) => this.say('WARN', `The cloud connector ${name} failed: ${message}`))
    socket.once('close', () => this.leave(name, connector))
  }

  /** Tells the application which of its questions will get no answer. Later ones may be for the next connector. */
  private leave(name: string, { questions }: Connector): void {
    this.joined.delete(name)
    this.say('WARN', `The cloud connector ${name} has gone`)
    const data = { name, questions: [...questions.keys()] }
    this.workers.broadcast({ type: msgTypeMap.cloudConnectorMsg, cnt: { type: 'disconnect', data } })
  }
}

/** Only questions that this connector was asked count. */
function take({ questions }: Connector, message: unknown): void {
  const { cbid, data } = asRecord(message) as Partial<MessageFromConnector>
  const question = typeof cbid === 'string' && questions.get(cbid)
  if (!question) return
  questions.delete(cbid)
  answer(question, asRecord(data))
}

function answer({ worker, data }: Question, content: ConnectorAnswer): void {
  const { cbid, fs, plugin, app, sid } = data
  if (cbid === undefined) return
  worker.send({
    type: msgTypeMap.cloudConnectorMsg,
    cnt: { type: 'response', cbid, fs, plugin, app, sid, data: content },
  })
}

const textOf = (message: MessageToConnector): string => JSON.stringify(message)
