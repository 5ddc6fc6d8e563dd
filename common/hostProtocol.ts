// What the hosting process and the application's process on the cloud say to each other: plain records over the
// message channel between parent and child, one at a time and in order. Both sides implement exactly this.

import type { ClientCommand, ClientMessage, HostRequest } from './protocol'
import type { ServiceSettings } from './serviceSettings'

/** The name of the session in which each host's application does its `housekeeping`. */
export const HOUSEKEEPING = 'housekeeping'

/** Name of each message and the code that travels in its `type`. */
export const msgTypeMap = {
  eval: 'eval',
  evalResult: 'evalResult',
  connectionDB: 'conDB',
  appmsg: 'appmsg',
  deleteChildAppSession: 'dcas',
  terminate: 'terminate',
  appid: 'appid',
  initApp: 'initApp',
  sessionParams: 'sespar',
  sendRestResponse: 'rest',
  deleteSession: 'delses',
  closeApp: 'closeApp',
  processRequest: 'pr',
  log: 'log',
  sync: 'sync',
  syncBroad: 'syncBroad',
  disconnectedClient: 'disconnectedClient',
  deviceMsg: 'dm',
  cloudConnectorMsg: 'ccm',
  watchdogRequest: 'wdreq',
  watchdogResponse: 'wdres',
  install: 'inst',
  installResult: 'instres',
  testStart: 'test',
  testStartResult: 'testres',
  serverSession: 'serverSession',
  createDBresult: 'cdbres',
  cTokenOp: 'ctop',
  changedAppParam: 'chpar',
  deleteTraceFiles: 'dtf',
  deleteTraceFilesResult: 'dtfr',
  getStatus: 'gst',
  getStatusResult: 'gstr',
  notifyFeedbackToConsole: 'nftc',
  serverStatus: 'serverStatus',
  serverStatusResult: 'serverStatusResult',
  createDB: 'cdb',
  debugTrace: 'dtt',
  firstLook: 'firstLook',
  firstLookResult: 'firstLookResult',
} as const

/** The app as the cloud's address and its phones name it. */
export const APP_NAME = 'BE'

/** The longest message of a phone. Files come by uploads, and a longer one would keep all processes that it passes busy. */
export const MOST_PHONE_BYTES = 1024 * 1024

/** Who started the application's process: the host of installed apps, or a development environment. */
export type HostKind = 'master' | 'ide'

/** Starts, finds and ends sessions that have a name and no interface. */
export type ServerSessionCommand =
  | { cmd: 'start'; name: string; request?: HostRequest | undefined }
  | { cmd: 'stop'; name: string }
  /** `sid`: the session that asks. */
  | { cmd: 'running'; name: string; cbId: string; sid: string }

/** How a session ends. */
export interface TerminateOptions {
  /** Ends it even when the app refuses. */
  force?: boolean
  /** Milliseconds to wait before it ends. */
  timeout?: number
  /** Shown to the user at once. */
  msg?: string
  /** The renderer leaves its window open. */
  skipClose?: boolean
}

/** The two ends of a phone's synchronisation channel. */
export interface ChannelIds {
  /** The session on the cloud. */
  sidsrv: string
  sidcli?: string
  appname?: string
  /** The channel belongs to a session that a development preview shows as well. */
  febe?: boolean
}

export interface SyncContent {
  /** "connect", "connected", "disconnect", "msg", "ack", "sync", "syncEnd", "topicsChg" or "perfLog". */
  id: string
  params?: unknown
  serviceDisabled?: boolean
}

export interface SyncEnvelope {
  sid: ChannelIds
  cnt: SyncContent
  /** Only on a "connect": the request that opened the phone's socket. */
  request?: HostRequest
}

/** A synchronisation message for all sessions but the one that sends it. */
export interface BroadcastContent {
  sid: string
  msg: unknown
  /** Names of further applications whose sessions get it. */
  relApps?: string[]
}

export interface ParameterChange {
  /** The session that changed it. */
  sid?: string
  appid?: string
  par: string
  old?: string
  new: string
}

type Message<Name extends keyof typeof msgTypeMap, Fields = unknown> = {
  type: (typeof msgTypeMap)[Name]
} & Fields

export type MessageToApp =
  | Message<'initApp', AppSettings>
  | Message<'connectionDB', DatabaseSettings>
  | Message<'appmsg', ClientMessage>
  | Message<'sync', SyncEnvelope>
  | Message<'syncBroad', { cnt: BroadcastContent }>
  | Message<'deleteChildAppSession', { sid: string }>
  | Message<'terminate', { options?: TerminateOptions }>
  | Message<'changedAppParam', { cnt: ParameterChange }>
  /** Information on the physical device that shows the app, or nothing once it has gone. */
  | Message<'deviceMsg', { cnt?: unknown }>
  | Message<'cloudConnectorMsg', { cnt: Record<string, unknown> }>
  | Message<'eval', { cnt: { id: string; text: string } }>
  | Message<'install', { cnt?: { updateDB?: boolean } }>
  | Message<'testStart', { cnt?: { testAutoId?: string } }>
  | Message<'createDBresult', { dbname: string; err?: string }>
  | Message<'deleteTraceFiles', { cnt?: { beforeDate?: string } }>
  | Message<'serverStatusResult', { cnt: { sid: string; cbId: string; status?: unknown; error?: string } }>
  | Message<'getStatus'>
  /** Asks what the page of this tenant shows until the app runs. */
  | Message<'firstLook', { launcher: string }>
  | Message<'watchdogRequest'>

/** In place of a client's id: all renderers of the session's owner. */
export const OWNER = 'owner'

export type MessageToHost =
  /** Commands for all renderers of the session, or with `cide` for the client `cidr` alone. */
  | Message<'processRequest', { sid: string; cidr?: string; cide?: boolean; content: ClientCommand[] }>
  | Message<'sendRestResponse', { sid: string } & RestAnswer>
  | Message<'sync', SyncEnvelope>
  | Message<'syncBroad', { cnt: BroadcastContent }>
  | Message<'deleteSession', { sid: string }>
  | Message<'sessionParams', { sid: string; cnt: { sessionTimeout?: number; sessionName?: string } }>
  | Message<'log', { level: string; message: string; sender?: string; data: Record<string, unknown> }>
  | Message<'changedAppParam', { cnt: ParameterChange }>
  | Message<'deviceMsg', { cnt: { type: 'startGuests'; uuid?: string } }>
  | Message<'cloudConnectorMsg', { cnt: Record<string, unknown> }>
  /** A token that lets a further client join the session. */
  | Message<'cTokenOp', { sid: string; cnt: { op: 'add'; ctoken: string } }>
  | Message<'closeApp', { err?: string; stack?: string }>
  | Message<'evalResult', { cnt: { id: string; result?: 'OK'; error?: string } }>
  | Message<'installResult', { cnt: { err?: string; appinfo?: Record<string, unknown> } }>
  | Message<'testStartResult', { cnt: { err?: string; testAutoId?: string } }>
  | Message<'serverSession', { cnt: ServerSessionCommand }>
  | Message<'serverStatus', { cnt: { cbId: string; sid: string } }>
  | Message<'getStatusResult', { cnt: { sessions: string[] } }>
  | Message<'deleteTraceFilesResult', { err?: string }>
  | Message<'notifyFeedbackToConsole', { cnt: Record<string, unknown> }>
  /** Asks for the database of a data model; `createDBresult` answers. */
  | Message<'createDB', { dbname: string }>
  | Message<'debugTrace', { sid: string; content: unknown }>
  | Message<'watchdogResponse'>
  | Message<'firstLookResult', { looks?: FirstLooks | undefined }>

export type HostMessage = MessageToApp | MessageToHost

/**
 * How a message for a phone gets to the host: as the text that the phone gets. To read it and write it again would take most
 * of the host's time.
 */
export type WrittenMessage = Message<'sync', { sid: ChannelIds; id: string; text: string }>

/** What the process that runs the application really sends. */
export type SentToHost = Exclude<MessageToHost, { type: 'sync' }> | WrittenMessage

/** Markup of the first screen for iPhones and iPads, and for all others. */
export type FirstLooks = Readonly<Record<'ios' | 'md', string>>

export interface AppSettings {
  sender: HostKind
  appid: string
  /** The server's address. */
  url: string
  name: string
  online: boolean
  /** Root folder of the app's files; its last segment is the app's technical name. */
  path: string
  /** Public address of that folder. */
  publicUrl: string
  params: Record<string, string>
  services: ServiceSettings
  /** Number of this process among those that run the app. */
  workerIdx?: number
}

export interface DatabaseSettings {
  /** Physical databases get it as the prefix of their names. */
  username: string
  constring: string
  /** Connection texts of single databases. */
  remoteDBurls?: Record<string, string>
  /** That of the application's main database. Only the application knows its name. */
  mainDBurl?: string
  limits?: DatabaseLimits
}

/** What one process may ask of a database server. */
export interface DatabaseLimits {
  connections: number
  /** Milliseconds that a statement may take. */
  statementTime: number
}

/** Answer to an HTTP request of the session. */
export interface RestAnswer {
  /** HTTP status. */
  code: number
  /** The body: text, base64 for a buffer, the full path for a file. */
  text: string
  options?: AnswerOptions
}

export interface AnswerOptions {
  type?: 'buffer' | 'file'
  /** HTTP headers. */
  headers?: Record<string, string>
}
