// What travels on the synchronisation channel between a phone and its session on the cloud.

import { syncLists } from '../lists/runtime'
import type { Database } from '../database/database'

/** When the channel connects: always, while there is something to send, or only when the app asks for it. */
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
  perfLog: 'perfLog',
} as const

/** "*" for everything, a simple value, a list of topics, or a record of topic names. */
export type Topics = unknown

/** Content of a "msg". With a positive `ttl` it is stored, acknowledged and sent again until it has arrived. */
export interface SyncMessage {
  uid?: string
  /** Channel that made it. */
  sender?: string
  device?: string
  /** Plugin that it belongs to; none for the channel's own messages. */
  class?: string
  topics?: Topics
  /** Seconds for which it is kept. */
  ttl?: number
  /** The receiver is asked to acknowledge it. */
  ack?: boolean
  ts?: Date
  /** Its row in the sender's store. */
  id?: number
  /** What a stored message keeps besides these fields. */
  body?: unknown
  /** Set by the receiver: it came from the other end. */
  fromProxy?: boolean
  febe?: boolean
  /** Store it here; used for a message that belongs to an open transaction. Never sent. */
  dataStore?: Database
  /** Fields of the plugin. */
  [field: string]: unknown
}

/** What a phone says of itself when it connects. */
export interface ConnectRequest {
  topics?: Topics
  senderId: string
  id: string
  maxMessages: number
  /** The app's own data for the cloud, with what plugins add. */
  connectOptions: Record<string, unknown>
  info: Record<string, unknown>
  timeZone: string
  dateFormat: string
  timeFormat: string
  language?: string
  uuid?: string
}

/** How a connect attempt ended; every plugin sees it on both sides. */
export interface ConnectOutcome {
  /** The cloud refuses. */
  cancel?: boolean
  cancelReason?: string
  error?: unknown
  /** Id of the cloud's session. */
  sidsrv?: string
  success?: boolean
  timeout?: boolean
  /** Number of the automatic attempt that failed at the socket. */
  attempts?: number
  /** Set by a hook: leave out what would be done at a connection. */
  skip?: boolean
  dataStoreHash?: string
}
