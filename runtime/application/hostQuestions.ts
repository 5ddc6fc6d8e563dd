// Asks the hosting process how the server is, and the cloud connectors for what they offer: programs on other machines
// that have joined the server under a name. Only the cloud has a hosting process.

import { bufferToBase64 } from '../../common/buffers'
import { readConnectorKeys } from '../../common/connectorProtocol'
import type { ConnectorAnswer, ConnectorCommand } from '../../common/connectorProtocol'
import type { MessageToApp } from '../../common/hostProtocol'
import { generateUID24 } from '../../common/ids'
import { isNull, isRecord, parseJson } from '../../common/values'
import type { Application } from './application'
import { File } from '../fs/file'
import { Url } from '../fs/url'
import { SessionEndedError } from '../errors/exceptions'
import { messageText } from '../session/questions'
import type { Session } from '../session/session'

/** `key`: the connector's own key. Without it the connector changes nothing. */
export interface ConnectorOptions {
  readonly key?: string
  /** The connector starts again with what it has received. */
  readonly restart?: boolean
  readonly [option: string]: unknown
}

type Source = string | Url | File

/** Something that a cloud connector offers. */
export interface ConnectorPlace {
  /** The connector's name. */
  readonly conn: string
  /** The connector's key. Without one it is the one that the cloud's settings have for this name. */
  readonly key?: string | undefined
}

/** The connector could not do what it was asked for. */
export class ConnectorError extends Error {
  /** The database's code of the failure. */
  readonly code: string | undefined
  /** What was opened on the connector for this is gone. */
  readonly closed: boolean

  constructor({ error, code, closed = false }: ConnectorAnswer) {
    super(messageText(error))
    this.code = code
    this.closed = closed
  }
}

/** The connector has gone with the question. Nobody can tell whether it has done what it was asked for. */
export class LostConnectorError extends ConnectorError {
  constructor() {
    super({ error: 'Remote connector disconnected', closed: true })
  }
}

interface Question {
  /** The session that waits. */
  readonly sid?: string | undefined
  /** The connector that is asked. */
  readonly connector?: string | undefined
  resolve(answer: unknown): void
  reject(error: Error): void
}

export class HostQuestions {
  private readonly waiting = new Map<string, Question>()
  private readonly ends = new Map<string, number>()
  /** Connectors know what they make for objects of this process by numbers, which all of its sessions share. */
  nextCounterpart = 0

  constructor(private readonly application: Application) {}

  /** Has a connector do something with its databases, files or plugins. */
  askConnector(place: ConnectorPlace, data: ConnectorCommand): Promise<unknown> {
    return this.ask({ connector: place.conn }, (cbid) => this.tellConnector(place, { ...data, cbid }))
  }

  /** The same, when nobody waits for the answer. */
  tellConnector({ conn, key }: ConnectorPlace, data: ConnectorCommand): void {
    const known = key ?? readConnectorKeys(this.application.services?.connectorKeys ?? '').get(conn)
    this.application.sendToHost({ type: 'ccm', cnt: { conn, type: 'remoteCmd', key: known, data } })
  }

  /** How often the connector has gone. Whatever was opened on it before is closed. */
  endsOf(connector: string): number {
    return this.ends.get(connector) ?? 0
  }

  /** Gives nothing unless the app is an installed one. */
  async getServerStatus(app: Session): Promise<unknown> {
    if (this.application.parentType === 'master')
      return this.ask({ sid: app.id }, (cbId) =>
        this.application.sendToHost({ type: 'serverStatus', cnt: { cbId, sid: app.id } }),
      )
    app.dttobj.addWarning('', "Server's status is available only for installed apps")
    return undefined
  }

  listCloudConnectors(app: Session): Promise<unknown> {
    return this.cloudConnectorCommand(app, 'listCC')
  }

  pingCloudConnector(app: Session, name: string): Promise<unknown> {
    return this.cloudConnectorCommand(app, 'ping', name)
  }

  async restartCloudConnector(app: Session, name: string, options: ConnectorOptions): Promise<unknown> {
    mustHaveKey(options, 'restart')
    return this.cloudConnectorCommand(app, 'restart', name, [options])
  }

  /** `configuration`: a record, its JSON text, or the place where it can be read. */
  async changeCloudConnectorConfig(
    app: Session,
    name: string,
    configuration: Source | Readonly<Record<string, unknown>>,
    options: ConnectorOptions,
  ): Promise<unknown> {
    mustHaveKey(options, 'change the configuration')
    const isSource =
      typeof configuration === 'string' || configuration instanceof Url || configuration instanceof File
    const record = isSource ? parseJson(String(await read(app, configuration, 'text'))) : configuration
    if (!isRecord(record)) throw new Error("config isn't a valid JSON")
    return this.cloudConnectorCommand(app, 'changeConfig', name, [record, options])
  }

  /** `code`: the code itself, or the place where it can be read. */
  async changeCloudConnectorSourceCode(
    app: Session,
    name: string,
    code: Source | Uint8Array,
    options: ConnectorOptions,
  ): Promise<unknown> {
    mustHaveKey(options, 'change the source code')
    const source = code instanceof Uint8Array ? code : await read(app, code, 'arraybuffer')
    return this.cloudConnectorCommand(app, 'changeCode', name, [source, { restart: true, ...options }])
  }

  cloudConnectorCommand(
    app: Session,
    cmd: string,
    name?: string,
    args?: readonly unknown[],
  ): Promise<unknown> {
    return this.ask({ sid: app.id, connector: name }, (cbid) => {
      const data = { cmd, sid: app.id, app: true, cbid, args: args?.map(forJson) }
      this.application.sendToHost({ type: 'ccm', cnt: { conn: name, type: 'remoteCmd', data } })
    })
  }

  handleServerStatusResult({ cbId, status, error }: StatusAnswer): void {
    this.answer(cbId, { result: status, error })
  }

  handleCloudConnectorMsg({ type, cbid, data }: Readonly<Record<string, unknown>>): void {
    if (!isRecord(data)) return
    if (type === 'response') this.answer(cbid, data)
    else if (type === 'disconnect') this.connectorGone(String(data.name), data.questions)
  }

  /** Code that still waits for an answer gets an error, so that it can release what it holds. */
  sessionEnded({ id }: Session): void {
    this.dropAll(
      ({ sid }) => sid === id,
      () => new SessionEndedError(),
    )
  }

  /** `lost`: the questions that get no answer. Others may already be on their way to the next connector of that name. */
  private connectorGone(name: string, lost: unknown): void {
    this.ends.set(name, this.endsOf(name) + 1)
    const ids = Array.isArray(lost) ? new Set<unknown>(lost) : undefined
    this.dropAll(
      ({ connector }, id) => connector === name && ids?.has(id) !== false,
      ({ sid }) => (sid ? new Error('Connection closed unexpectedly') : new LostConnectorError()),
    )
  }

  private ask(who: Pick<Question, 'sid' | 'connector'>, send: (id: string) => void): Promise<unknown> {
    if (!this.application.host) return Promise.reject(new Error('Only a server has cloud connectors'))
    return new Promise((resolve, reject) => {
      const id = generateUID24()
      this.waiting.set(id, { ...who, resolve, reject })
      send(id)
    })
  }

  private answer(id: unknown, answer: ConnectorAnswer): void {
    const question = this.waiting.get(String(id))
    this.waiting.delete(String(id))
    if (isNull(answer.error)) question?.resolve(answer.result)
    else question?.reject(new ConnectorError(answer))
  }

  private dropAll(
    isMeant: (question: Question, id: string) => boolean,
    reason: (question: Question) => Error,
  ): void {
    for (const [id, question] of this.waiting) {
      if (!isMeant(question, id)) continue
      this.waiting.delete(id)
      question.reject(reason(question))
    }
  }
}

type StatusAnswer = Extract<MessageToApp, { type: 'serverStatusResult' }>['cnt']

function mustHaveKey(options: ConnectorOptions | undefined, purpose: string): void {
  if (!options?.key) throw new Error(`The key is required in order to ${purpose}`)
}

async function read(app: Session, source: Source, responseType: 'text' | 'arraybuffer'): Promise<unknown> {
  if (source instanceof File) return responseType === 'text' ? source.readAll() : source.readContent()
  const isAddress = source instanceof Url || source.startsWith('http')
  if (!isAddress) return source
  const url = source instanceof Url ? source : app.fs.url(source)
  const { status = 0, body, error } = await url.get({ responseType })
  if (error) throw error
  if (status !== 200) throw new Error(`${url.url} answered ${status}`)
  return body
}

function forJson(value: unknown): unknown {
  return value instanceof Uint8Array ? { _t: 'buffer', data: bufferToBase64(value) } : value
}
