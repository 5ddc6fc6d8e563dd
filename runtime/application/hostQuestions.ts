// Asks the hosting process how the server is, and what the cloud connectors do: programs elsewhere that have joined the
// server under a name. Only the cloud has a hosting process.

import { bufferToBase64 } from '../../common/buffers'
import type { MessageToApp } from '../../common/hostProtocol'
import { generateUID24 } from '../../common/ids'
import { isRecord, parseJson } from '../../common/values'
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

interface Question {
  readonly sid: string
  /** The connector that is asked. */
  readonly connector?: string | undefined
  resolve(answer: unknown): void
  reject(error: Error): void
}

export class HostQuestions {
  private readonly waiting = new Map<string, Question>()

  constructor(private readonly application: Application) {}

  /** Gives nothing unless the app is an installed one. */
  async getServerStatus(app: Session): Promise<unknown> {
    if (this.application.parentType === 'master')
      return this.ask(app, undefined, (cbId) =>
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
    return this.ask(app, name, (cbid) => {
      const data = { cmd, sid: app.id, app: true, cbid, args: args?.map(forJson) }
      this.application.sendToHost({ type: 'ccm', cnt: { conn: name, type: 'remoteCmd', data } })
    })
  }

  handleServerStatusResult({ cbId, status, error }: StatusAnswer): void {
    this.answer(cbId, status, error)
  }

  handleCloudConnectorMsg({ type, cbid, data }: Readonly<Record<string, unknown>>): void {
    if (!isRecord(data)) return
    if (type === 'response') this.answer(cbid, data.result, data.error)
    else if (type === 'disconnect')
      this.dropAll(({ connector }) => connector === data.name, new Error('Connection closed unexpectedly'))
  }

  /** Code that still waits for an answer gets an error, so that it can release what it holds. */
  sessionEnded({ id }: Session): void {
    this.dropAll(({ sid }) => sid === id, new SessionEndedError())
  }

  private ask(app: Session, connector: string | undefined, send: (id: string) => void): Promise<unknown> {
    if (!this.application.host) return Promise.reject(new Error('Only a server has cloud connectors'))
    return new Promise((resolve, reject) => {
      const id = generateUID24()
      this.waiting.set(id, { sid: app.id, connector, resolve, reject })
      send(id)
    })
  }

  private answer(id: unknown, result: unknown, error: unknown): void {
    const question = this.waiting.get(String(id))
    this.waiting.delete(String(id))
    if (error === undefined || error === null) question?.resolve(result)
    else question?.reject(new Error(messageText(error)))
  }

  private dropAll(isMeant: (question: Question) => boolean, error: Error): void {
    for (const [id, question] of this.waiting) {
      if (!isMeant(question)) continue
      this.waiting.delete(id)
      question.reject(error)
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
