// What the hosting process and a cloud connector say to each other: JSON texts over a web socket. A connector is a
// program on another machine, through which the cloud uses that machine's databases, files and plugins.

/** Where connectors join. Their name follows. */
export const CONNECTOR_ADDRESS = '/connectors/'
/** A longer message would keep the hosting process busy for too long, and all phones with it. */
export const MOST_MESSAGE_BYTES = 32 * 1024 * 1024
/** Why a connector isn't let in, by the status of the answer. */
export const REFUSALS = {
  401: 'the cloud knows no connector with this name and key',
  409: 'another connector has joined with this name',
} as const

/** A command of the application. The connector answers when it has a `cbid`. */
export interface ConnectorCommand {
  readonly cmd?: string
  readonly cbid?: string
  readonly [field: string]: unknown
}

export type MessageToConnector =
  /** `from`: the process that asks. `key`: what it knows as the connector's key. */
  | { type: 'remoteCmd'; from: string; key?: unknown; data: ConnectorCommand }
  /** Whatever the process has left open can be closed. */
  | { type: 'ended'; from: string }

export interface ConnectorAnswer {
  result?: unknown
  /** Why the command has failed. */
  error?: string
  /** The database's code of the failure. */
  code?: string
  /** What the command was for is gone: the next one must open it again. */
  closed?: boolean
}

export interface MessageFromConnector {
  type: 'response'
  cbid: string
  data: ConnectorAnswer
}

/** The key of each connector by its name, from the setting that lists them. */
export function readConnectorKeys(setting: string): ReadonlyMap<string, string> {
  const words = setting.split(/\s+/).filter((word) => word !== '')
  return new Map(words.map((word) => [word.slice(0, word.indexOf(':')), word.slice(word.indexOf(':') + 1)]))
}
