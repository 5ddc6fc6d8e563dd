// Records how one session is used, for the owner's statistics server: screens, taps, pauses and failures. Nothing that people
// have typed goes in. The records are kept in files until the server has taken them.

import { generateUID24, generateUID36 } from '../../common/ids'
import { asRecord } from '../../common/values'
import { inBackground } from '../errors/inBackground'
import { withoutInput } from '../errors/withoutInput'
import { withoutValues } from '../trace/withoutValues'
import { countOf, firstOf, KINDS, noRecords } from './records'
import type { ExceptionRecord, SessionStats, UsageRecords, UserData } from './records'
import { RecordFolder } from './recordFolder'
import type { Analytics, FailureOrigin, UsageEvent, UsedScreen } from './reports'
import { askServer } from './server'
import type { Command, ServerAddress } from './server'
import type { Session } from './session'

/** After a longer pause the user begins a new session. */
const TIME_LIMIT = 15 * 60_000
const SAVE_INTERVAL = 30_000
const MOST_IN_FILE = 500
/** Records that may wait in memory. */
const MOST_WAITING = 5000
/** Milliseconds after which a file is sent although it has room. */
const LONGEST_OPEN = 5 * 60_000
const COOKIE = 'analyticsUserId'
const COOKIE_DAYS = 999
const UNAUTHORIZED = 'Unauthorized'

interface OpenFile {
  readonly name: string
  /** What the file holds. */
  readonly records: UsageRecords
  readonly begun: number
}

export interface SaveOptions {
  /** Nothing more will come soon. */
  readonly close?: boolean
  readonly send?: boolean
}

export class UsageRecorder implements Analytics, ServerAddress {
  serverUrl = ''
  appName = 'AnalyticsServer'
  apiKey: string | undefined
  readonly stats: SessionStats
  private readonly folder: RecordFolder
  private readonly pages = new Set<string>()
  /** The latest screen. It counts the pauses that follow. */
  private lastShow: { currentIdleTime: number } | undefined
  private isOn = false
  private totalIdleTime = 0
  private currentIdleTime = 0
  private pausedAt: number | undefined
  private timer: ReturnType<typeof setInterval> | undefined
  private open: OpenFile | undefined
  private work: Promise<void> = Promise.resolve()

  constructor(private readonly session: Session) {
    const { application, fs } = session
    this.folder = new RecordFolder(fs, application.isOffline() ? 'permanent' : 'private')
    const { id: appId, buildVersion: buildId, buildName } = application.info
    this.stats = { ...noRecords(), appId, buildId, buildName, sessionId: generateUID36() }
  }

  get enabled(): boolean {
    return this.isOn
  }

  set enabled(enabled: boolean) {
    if (enabled === this.isOn) return
    this.isOn = enabled
    clearInterval(this.timer)
    if (!enabled) return
    this.describeUser()
    this.timer = setInterval(() => this.start(), SAVE_INTERVAL)
  }

  logEvent(event: UsageEvent | string, params: Record<string, unknown> = {}): void {
    if (!this.isOn || !event) return
    const isCustom = typeof event === 'string'
    const isShow = !isCustom && event.eventName === 'analytics_show'
    if (isShow) this.pages.add(event.parentViewId)
    else if (!isCustom && this.lastShow) this.lastShow.currentIdleTime += this.currentIdleTime
    const record = {
      ...(isCustom ? { eventName: event } : { ...event, parentViewId: this.pageOf(event) }),
      custom: isCustom,
      id: generateUID24(),
      timeStamp: Date.now(),
      params,
      currentIdleTime: this.currentIdleTime,
      totalIdleTime: this.totalIdleTime,
    }
    if (isShow) this.lastShow = record
    this.add('events', record)
    this.currentIdleTime = 0
  }

  logPage({ pid = '', name, className }: UsedScreen): void {
    const event = { eleId: pid, eleName: name || className || '', parentViewId: pid }
    this.logEvent({ ...event, eleType: 'page', eventName: 'analytics_show' })
  }

  logException(error: Error, { uncought = false, client = false }: FailureOrigin = {}): void {
    if (!this.isOn) return
    const typed = this.session.typedTexts()
    this.add('exceptions', {
      id: generateUID24(),
      timeStamp: Date.now(),
      msg: withoutInput(error.message, typed),
      uncought,
      stack: withoutInput(error.stack ?? '', typed),
      client,
      ...statementOf(error),
    })
  }

  logSyncPerformance(): void {
    const { sync } = this.session
    if (this.isOn && sync) this.add('syncLogs', sync.getPerformanceLog())
  }

  onPause(): void {
    if (!this.isOn || this.pausedAt !== undefined) return
    this.pausedAt = Date.now()
    clearInterval(this.timer)
    this.start({ close: true, send: true })
  }

  onResume(): void {
    if (!this.isOn) return
    const pause = this.pausedAt === undefined ? 0 : Date.now() - this.pausedAt
    this.pausedAt = undefined
    if (pause > TIME_LIMIT) {
      this.stats.sessionId = generateUID36()
      this.totalIdleTime = this.currentIdleTime = 0
    } else {
      this.totalIdleTime += pause
      this.currentIdleTime += pause
    }
    clearInterval(this.timer)
    this.timer = setInterval(() => this.start(), SAVE_INTERVAL)
  }

  terminate(): void {
    if (!this.isOn) return
    this.start({ close: true, send: true })
    this.enabled = false
  }

  /** Saves in the background. */
  start(options?: SaveOptions): void {
    inBackground(this.session, () => this.save(options))
  }

  /** Saves and sends what there is. The answer only says that this is over; failures stand in the log. */
  save(options: SaveOptions = {}): Promise<void> {
    const report = (error: unknown): void =>
      this.session.application.log('WARN', `Records of use wait: ${String(error)}`, 'analytics')
    this.work = this.work.then(() => this.saveAll(options)).catch(report)
    return this.work
  }

  /** Sends the files of all sessions. */
  async sendFiles(): Promise<void> {
    if (!this.serverUrl) return
    let isRefused = false
    await this.folder.sendAll(async (content) => {
      if (isRefused) return false
      try {
        await this.ask('send', content as object)
        return true
      } catch (error) {
        isRefused = error instanceof Error && error.message === UNAUTHORIZED
        return false
      }
    })
  }

  /** Asks the server for statistics, or changes its alerts, data or settings. Only the cloud has the key for that. */
  ask(command: Command, data?: object, urlParams?: Record<string, string>): Promise<unknown> {
    return askServer(this.session.fs, this, command, data, urlParams)
  }

  private async saveAll({ close = false, send = false }: SaveOptions): Promise<void> {
    while (countOf(this.stats) > 0) await this.saveSome()
    if (close || Date.now() - (this.open?.begun ?? Infinity) > LONGEST_OPEN) await this.finishFile()
    if (send) await this.sendFiles()
  }

  /** Records leave the memory only when they stand in the file. */
  private async saveSome(): Promise<void> {
    const now = Date.now()
    // Somebody else may have sent the file of a page that has stood still for long.
    if (this.open && now - this.open.begun > 2 * LONGEST_OPEN) this.open = undefined
    const file = (this.open ??= { name: generateUID36(), records: noRecords(), begun: now })
    const added = firstOf(this.stats, MOST_IN_FILE - countOf(file.records))
    const whole = Object.fromEntries(KINDS.map((kind) => [kind, [...file.records[kind], ...added[kind]]]))
    const endTimeStamp = (this.pausedAt ?? now) - this.totalIdleTime
    await this.folder.write(file.name, { ...this.stats, ...whole, endTimeStamp })
    for (const kind of KINDS) {
      this.stats[kind].splice(0, added[kind].length)
      ;(file.records[kind] as unknown[]).push(...added[kind])
    }
    if (countOf(file.records) >= MOST_IN_FILE) await this.finishFile()
  }

  private async finishFile(): Promise<void> {
    const { open } = this
    this.open = undefined
    if (open) await this.folder.finish(open.name)
  }

  private add<Kind extends keyof UsageRecords>(kind: Kind, record: UsageRecords[Kind][number]): void {
    if (countOf(this.stats) < MOST_WAITING) (this.stats[kind] as unknown[]).push(record)
  }

  /** The screen that an event belongs to. One that was never shown is a part of the latest. */
  private pageOf({ parentViewId }: UsageEvent): string {
    return this.pages.has(parentViewId) ? parentViewId : ([...this.pages].at(-1) ?? '')
  }

  private describeUser(): void {
    const { sessionName, runningSession, sync } = this.session
    this.stats.startTimeStamp ??= Date.now()
    this.stats.sessionType = runningSession ? 'user' : sync?.isServerProxy() ? 'sync' : 'rest'
    this.stats.sessionName = sessionName
    this.stats.userData ??= this.readUser()
  }

  private readUser(): UserData {
    const { device, cookies } = this.session
    const known = cookies[COOKIE]
    const userId = typeof known === 'string' && known ? known : generateUID24()
    if (userId !== known) this.session.setCookie(COOKIE, userId, { exdays: COOKIE_DAYS })
    const { language, uuid, platform, version, model } = device
    return {
      userId,
      isNew: userId !== known,
      language,
      device: { uuid, platform, version, model },
      os: { name: device.operatingSystem, version: device.operatingSystemVersion },
      browser: { name: device.browserName, version: device.browserVersion },
      screenResolution: `${device.screenWidth}x${device.screenHeight}`,
    }
  }
}

/** What a database has refused, without the values that people may have typed. */
function statementOf(error: Error): Pick<ExceptionRecord, 'detail'> {
  const { offendingCommand, dataModel } = asRecord('detail' in error && error.detail)
  if (typeof offendingCommand !== 'string') return {}
  return { detail: { offendingCommand: withoutValues(offendingCommand), dataModel } }
}
