// Everything that belongs to one running application and not to one session of it. It is passed in, never global,
// so that a phone's half and a cloud's half can run side by side in one process. What only one room of the runtime needs
// is declared there, as a further member.

import type {
  DatabaseLimits,
  FirstLooks,
  HostKind,
  MessageToHost,
  SyncEnvelope,
} from '../../common/hostProtocol'
import type { ServiceSettings } from '../../common/serviceSettings'
import type { LanguageMap } from '../../common/texts'
import { ClassRegistry } from './classRegistry'
import type { Session as DeviceSession } from '../device/session'
import type { FileDriver } from '../fs/driver'
import { DatabaseCreation } from './databaseCreation'
import { HostQuestions } from './hostQuestions'
import type { ExceptionHandler, FailureOptions } from '../errors/exceptions'
import { FairPlaces } from './fairPlaces'
import { writeToConsole } from '../errors/log'
import { withoutQuotes } from '../errors/withoutInput'
import { LongWork } from './longWork'
import type { LogLevel, LogWriter } from '../errors/log'
import { SchemaPreparation } from './schemaPreparation'
import { SessionManager } from './serverSessions'
import { Session } from '../session/session'
import type { Visitor } from '../session/visitor'
import { makeExceptionHandler } from './uncaughtErrors'
import type { FeedbackDesk } from '../session/feedback'
import type { Channel } from '../session/neighbours'
import type { TraceStore } from '../trace/items'
import { Observer } from '../view/observer'

type DeviceApplication = DeviceSession['application']

type WholeApplication = Application

declare module '../view/session' {
  interface Application extends WholeApplication {}
}

/** Where the application side runs. */
export interface Platform {
  /** True in the phone's page, false on the cloud server. */
  readonly offline: boolean
}

/** What the build says of itself. Analytics, trace and feedback read it. */
export interface BuildRecord {
  /** Identifier of this build, "@", the edition's id, "-" and the build's number. */
  buildVersion: string
  /** Name and version for people. */
  buildName: string
  date: string
  id: string
  name: string
  forkID: string
  forkChainID: string
  projectID: string
  branch: string
}

/** The build writes this value. Tests have none. */
declare const BUILD_RECORD: BuildRecord | undefined

/** What the app says of itself, with what the native shell adds at its start. */
export interface ApplicationInfo {
  appName: string
  launcherID?: string
  launcherName?: string
  [name: string]: unknown
}

/** The way to the process that started this one. */
export interface HostPort {
  send(message: MessageToHost): void
  /** Resolves when all that was sent so far has left this process. Until then it stays in memory. */
  taken?(): Promise<void>
  /** Ends this process. */
  exit(): void
}

/** The id of a phone's only session. */
const PHONE_SESSION = 'S1'

export class Application {
  readonly classes = new ClassRegistry()
  readonly sessionMap = new Map<string, Session>()
  /** The session whose renderer message is being handled, if any. */
  session: Session | null = null
  /** App parameters, from the launcher or the hosting process. */
  params: Record<string, string> = {}
  readonly info: ApplicationInfo = {
    appName: '',
    ...(typeof BUILD_RECORD === 'undefined' ? {} : BUILD_RECORD),
  }
  /** The app's name as the hosting process gives it; every log entry carries it. */
  name = ''
  readonly i18m: LanguageMap = { languages: new Map() }
  /** Takes log entries in place of the console, once a hosting process is there. */
  logWriter: LogWriter | null = null
  readonly handleException: ExceptionHandler = makeExceptionHandler(this)
  /** The app's hook for errors that belong to no session; see `FailureOptions`. */
  uncaughtExceptionHandler: ((options: FailureOptions) => void) | null = null
  readonly observer = new Observer(this.handleException)
  readonly longWork = new LongWork()
  /**
   * The cloud does what phones ask for in `places`, and what needs much memory in `placesForMasses`. With fewer places
   * the process would often wait for the database while others wait for a place.
   */
  readonly places = new FairPlaces(12, 100)
  readonly placesForMasses = new FairPlaces(2)

  // --- Bound by the entry module of the place where the application runs ---
  fileDriver: FileDriver | null = null
  /** Where the page fetches the app's resources from; the server reads them from its disk. */
  resourceOrigin: string | null = null
  /** What an operation has told its user when it did not do what he wanted. The trace notes it. */
  refusalOf: ((answer: unknown) => string | undefined) | null = null
  /** Keeps what sessions record of themselves. Only the cloud has one. */
  traceStore: TraceStore | null = null
  /** Prints pages into files for the sessions of the cloud. */
  printPage: DeviceApplication['printPage'] = null
  onShellReport?: DeviceApplication['onShellReport']
  /** Makes a session's synchronisation channel. Without it sessions have none. */
  createSync: ((session: Session) => Channel) | null = null
  /** Starts work outside the caller's transactions. Only a platform where several call chains run at once needs it. */
  startApart?: (routine: () => void) => void
  /** Registered names of the databases whose tables the app keeps up to date. */
  databaseList: readonly string[] = []
  readonly schemas = new SchemaPreparation(this)
  /**
   * Finds out on the cloud who a phone is, from what it sends when it connects, and tells its session. Fails when that
   * can't be told now.
   */
  identify: ((session: Session, connectOptions: Readonly<Record<string, unknown>>) => Promise<void>) | null =
    null
  /** Runs before each thing that a phone asks of its documents. Makes sure that the phone still is who it was. */
  confirmIdentity: ((session: Session) => Promise<void>) | null = null
  /** What stands for somebody who has signed in. Nothing for guests. */
  userOf: ((visitor: Visitor) => string | undefined) | null = null
  /** Whether a guest has something here already, such as a cart. */
  knowsGuest: ((session: Session) => Promise<boolean>) | null = null
  readonly serverSessions = new SessionManager(this)
  /** Gives what passes on the words of testers. Only their apps load it. */
  loadFeedbackDesk: (() => Promise<FeedbackDesk>) | null = null
  /** Work that the cloud does all the time, in a session that each host keeps running. */
  housekeeping: ((session: Session) => Promise<void>) | null = null
  /** What the page of a tenant shows until the app runs in it. */
  firstLook: ((launcher: string) => Promise<FirstLooks | undefined>) | null = null
  /** Sessions that serve another session of this process. The function passes messages to that one. */
  readonly innerChannels = new Map<string, (envelope: SyncEnvelope) => void>()
  /** The database that the host has been given for the application. All others are created beside it. */
  mainDatabase: string | undefined
  /** Classes whose documents phone and cloud both keep. */
  docToSync: string[] = []
  /**
   * Columns that never leave the cloud and that nobody outside can write, by their table. Phones can only save documents whose class
   * doesn't require them: `properties: { ...columnsOf(person), password: { type: 'vc' } }`.
   */
  secretColumns: ReadonlyMap<string, ReadonlySet<string>> = new Map()

  // --- Set by the hosting process; nothing on a phone ---
  host: HostPort | null = null
  parentType: HostKind | null = null
  /** The app's id at the hosting process. */
  id = ''
  serverUrl = ''
  /** Prefix of the physical databases' names, their base connection text, and the texts of single databases. */
  username = ''
  defaultConString = ''
  remoteDBurls: Record<string, string> = {}
  databaseLimits: DatabaseLimits | undefined
  /** Addresses and keys of the outside services. */
  services: ServiceSettings | null = null
  /** Information on a physical device that shows the app in a preview. */
  phDeviceConnected: unknown
  readonly databaseCreation = new DatabaseCreation(this)
  /** On the server and on cloud connectors. */
  readonly hostQuestions = new HostQuestions(this)

  constructor(readonly platform: Platform) {}

  /** The outside services, for code that only runs on the cloud. */
  get cloudServices(): ServiceSettings {
    if (!this.services) throw new Error('Only the cloud knows the services outside')
    return this.services
  }

  isOffline(): boolean {
    return this.platform.offline
  }

  /** The session of that id, made on the first call. */
  createSession(sid = PHONE_SESSION): Session {
    const known = this.sessionMap.get(sid)
    if (known) return known
    const SessionClass = this.classes.find('Session', Session) ?? Session
    const session = new SessionClass(this, sid)
    this.sessionMap.set(sid, session)
    session.build()
    return session
  }

  deleteSession(sid: string): void {
    this.sessionMap.delete(sid)
  }

  /** Has the hosting process create a database; resolves once it exists. */
  createDatabase(name: string): Promise<void> {
    return this.databaseCreation.ask(name)
  }

  sendToHost(message: MessageToHost): void {
    if (this.host) this.host.send(message)
    else this.log('WARN', `No hosting process takes the message "${message.type}"`, 'App.sendToHost')
  }

  log(level: LogLevel, message: string, sender?: string, data?: Record<string, unknown>): void {
    const entry = { level, message: withoutQuotes(message), sender, data: { ...data, app: this.name } }
    if (this.logWriter) this.logWriter(entry)
    else writeToConsole(entry, this.isOffline())
  }
}
