// The records that a phone and its session on the cloud send each other over the synchronisation channel.

import { syncLists } from '../values/runtime'
import type { Database } from '../database/database'
import type { Session } from '../session/session'

/** When the channel connects: always, only while there is something to send, or only when the app asks for it. */
export const { autoConnectTypes } = syncLists

export type ConnectionStatus = 'disconnected' | 'connecting' | 'connected' | 'disconnecting'

export type AutoConnect = (typeof autoConnectTypes)['alwaysConnected' | 'automatic' | 'manual']

export const messageTypes = {
  connect: 'connect',
  disconnect: 'disconnect',
  connected: 'connected',
  msg: 'msg',
  ack: 'ack',
  sync: 'sync',
  syncEnd: 'syncEnd',
  topicsChg: 'topicsChg',
  language: 'language',
  perfLog: 'perfLog',
  ping: 'ping',
  pong: 'pong',
  /** So many characters come next. */
  coming: 'coming',
  cookie: 'cookie',
} as const

/** Before the connection is complete, only these messages are sent, and the phone's commands. */
export const HANDSHAKE: ReadonlySet<string> = new Set([
  messageTypes.connect,
  messageTypes.connected,
  messageTypes.disconnect,
  messageTypes.ping,
  messageTypes.pong,
])

/** "*" for everything, a simple value, a list of topics, or a record of topic names. */
export type Topics = unknown

/** The content of a message. With a positive `ttl` it is stored, acknowledged, and sent again until it has arrived. */
export interface SyncMessage {
  uid?: string
  /** The id of the channel that has made it. */
  sender?: string
  device?: string
  /** The plugin to which it belongs. The channel's own messages have none. */
  class?: string
  topics?: Topics
  /** Seconds for which the message is kept. */
  ttl?: number
  /** The receiver must acknowledge the message. */
  ack?: boolean
  ts?: Date
  /** The id of its row in the sender's store. */
  id?: number
  /** What a stored message keeps besides these fields. */
  body?: unknown
  /** The receiver sets it: the message has come from the other end. */
  fromProxy?: boolean
  febe?: boolean
  /** Where to store the message, if it belongs to an open transaction. Never sent. */
  dataStore?: Database
  /** Further fields belong to the plugin. */
  [field: string]: unknown
}

declare module '../application/application' {
  interface Application {
    /** Whether a phone's message may reach the phones of others. Without this function no message does. */
    mayRelay?: (session: Session, message: SyncMessage) => boolean | Promise<boolean>
    /**
     * Whether the session's phone may receive a message, whose topics are only the sender's claim. Without this function
     * it receives none.
     */
    mayHear?: (session: Session, message: SyncMessage) => boolean | Promise<boolean>
  }
}

/** The name under which the last row of a page carries its sorted columns, as exactly as the database has them. */
export const EXACT_KEYS = '@keys'

/** The language that the app speaks to its user now, and how it writes dates. */
export interface SpokenLanguage {
  /** Missing when it is the device's own. */
  spoken?: string | undefined
  dateFormat: string
  timeFormat: string
}

/** What a phone says of itself when it connects. */
export interface ConnectRequest extends SpokenLanguage {
  topics?: Topics
  senderId: string
  id: string
  maxMessages: number
  /** The app's own data for the cloud, and what plugins add. */
  connectOptions: Record<string, unknown>
  info: Record<string, unknown>
  timeZone: string
  /** That of the device. */
  language?: string
  uuid?: string
}

/** How an attempt to connect has ended. Every plugin gets it, on both sides. */
export interface ConnectOutcome {
  /** The cloud refuses. */
  cancel?: boolean
  cancelReason?: string
  error?: unknown
  /** Id of the cloud's session. */
  sidsrv?: string
  success?: boolean
  timeout?: boolean
  /** The number of the automatic attempt whose socket has failed. */
  attempts?: number
  /** A hook sets it to leave out what would normally be done after a connection. */
  skip?: boolean
  dataStoreHash?: string
  /** The build that runs on the cloud. */
  buildVersion?: unknown
}
