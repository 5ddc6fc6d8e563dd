// What a session knows of the device on which its renderer runs, and the way to the device's plugins.

import { NO_OPERATION, NO_PLUGIN } from '../../common/device/refusals'
import { msgTypeMap } from '../../common/hostProtocol'
import { generateUID24 } from '../../common/ids'
import type { ClientCommand, ClientEvent, DeviceProperties } from '../../common/protocol'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import { NotSupportedError, SessionEndedError } from '../errors/exceptions'
import type { Session } from './session'
import { Camera } from './camera'
import { LSCookies } from './lscookies'
import { Notification, QUESTIONS } from './notification'
import { Pdf } from './pdf'
import { DevicePlugin, errorText } from './plugin'
import type { Operations, Plugins } from './plugin'
import { APP_MANAGER, LS_COOKIES, PLUGINS } from '../../common/devicePlugins'
import { takeReported } from './reportedFields'

/** What the renderer and the native shell are known to report. Any other field is kept under its name as well. */
export interface ReportedProperties extends Partial<DeviceProperties> {
  name?: string
  /** In percent. */
  batteryLevel?: number
  isPlugged?: boolean
  /** "none", "unknown", "wifi", "cell_4g" … */
  networkState?: string
  autk?: string
  username?: string
  /** "WK" on iOS. */
  webview?: string
  /** The device is simulated by the development preview. */
  isPreview?: boolean
  /** The address from which the client's requests come. Only known on the cloud. */
  ipAddress?: string
}

export interface Viewport {
  devicetype: string
  orientation?: string
}

interface WaitingCall {
  command: ClientCommand
  resolve(result: unknown): void
  reject(error: Error): void
}

/** Plugins for which the session does more than pass on calls and answers. */
const BASES = new Map<string, typeof DevicePlugin>([
  ['camera', Camera],
  ['pdf', Pdf],
  ['notification', Notification],
  ['lscookies', LSCookies],
])

/** One class for each plugin: name of the device's member, and the class. */
const PLUGIN_CLASSES = [
  ...Object.entries(PLUGINS).map(([name, row]) => [name, name, row] as const),
  ['lscookies', 'lscookies', LS_COOKIES] as const,
  ['appManager', 'appmanager', APP_MANAGER] as const,
].map(([member, name, row]) => [member, DevicePlugin.fromTable(name, row, BASES.get(name))] as const)

const OWN_FIELDS: ReadonlySet<string> = new Set([
  ...PLUGIN_CLASSES.map(([member]) => member),
  'id',
  'session',
  'viewport',
  'cbmap',
  'segment',
  // The server knows the address better than the client does.
  'ipAddress',
])

interface DeviceMembers extends ReportedProperties, Plugins {
  readonly notification: Notification & Operations<typeof PLUGINS.notification>
  readonly lscookies: LSCookies & Operations<typeof LS_COOKIES>
  readonly appManager: DevicePlugin & Operations<typeof APP_MANAGER>
}

/** Only declares the fields that reports and the table of plugins fill. */
const DeviceFields = Object as unknown as new () => DeviceMembers

export class Device extends DeviceFields {
  readonly id = 'device-ui'
  readonly viewport: Viewport = { devicetype: 'none' }
  /** Called with each report on the device itself; the app may set it. */
  onChange: ((report: Record<string, unknown>) => unknown) | undefined = undefined
  /** Waiting calls by their callback ids. Some wait for the user, so only the end of the session ends them. */
  private readonly cbmap = new Map<string, WaitingCall>()
  private segment: unknown = undefined

  constructor(readonly session: Session) {
    super()
    session.eleMap.set(this.id, this)
    for (const [member, PluginClass] of PLUGIN_CLASSES) {
      const plugin = new PluginClass(this)
      Reflect.set(this, member, plugin)
      session.eleMap.set(plugin.id, plugin)
    }
  }

  get isMobile(): boolean {
    return this._isMobile === true
  }

  get isInShell(): boolean {
    return this._isInsideShell === true
  }

  /** The group of users that the launcher's updates are chosen by. */
  get userSegment(): unknown {
    return this.segment
  }

  set userSegment(segment: unknown) {
    if (segment === this.segment) return
    this.segment = segment
    this.callShell('setUserSegment', { userSegment: segment })
  }

  /** Whether a native shell serves the device, not its emulator in a browser. */
  isInsideShell(): boolean {
    return this.isInShell
  }

  isMobileDevice(): boolean {
    if (!this.deviceType) throw new Error('device not ready')
    return this.deviceType === 'smartphone' || this.deviceType === 'tablet'
  }

  handleEvent({ id, content }: ClientEvent): unknown {
    if (id === 'startGuests') return this.startGuests()
    const report = asRecord(content)
    if (id === 'setProp') return this.setProp(report)
    return id === 'onChange' ? this.onChange?.(report) : undefined
  }

  /**
   * Applies a report of the renderer or the native shell. It concerns a plugin when it names one, otherwise the device.
   */
  setProp(report: Readonly<Record<string, unknown>>): unknown {
    const { plugin, timeZone, ...others } = report
    const fields: Record<string, unknown> = others
    const { locale, theme } = this.session
    const language = typeof fields.language === 'string' ? fields.language : undefined
    if (typeof timeZone === 'string' && timeZone) {
      locale.timeZone = timeZone
      locale.setLanguage(language)
    }
    if (language) this.session.langCode ||= this.knownLanguage(language.slice(0, 2))
    const system = platformOf(fields.userAgent)
    if (system) fields.platform = system

    if (plugin) this.findPlugin(plainText(plugin))?.takeFields(fields)
    else this.takeFields(fields)

    if (this.isInsideShell()) this.session.application.onShellReport?.(this.session, fields)
    if (this.isMobile && !this.isPreview && theme.ionPlatform)
      theme.ionPlatform = this.operatingSystem === 'ios' ? 'ios' : 'md'
    return plugin ? undefined : this.onChange?.(fields)
  }

  /** Takes the reported fields. Warns of those that the reporter may not set. */
  takeFields(fields: Readonly<Record<string, unknown>>): void {
    const { userSegment, ...others } = fields
    if ('userSegment' in fields) this.userSegment = userSegment
    this.warnOfRefused(this.id, takeReported(this, others, OWN_FIELDS))
  }

  warnOfRefused(id: string, names: readonly string[]): void {
    if (names.length > 0)
      this.session.dttobj.addWarning(id, `Reported fields not allowed: ${names.join(', ')}`)
  }

  lockOrientation(orientation: string): void {
    this.callShell('lockOrientation', orientation)
  }

  unlockOrientation(): void {
    this.callShell('unlockOrientation')
  }

  keepAwake(status: boolean): void {
    this.callShell('keepAwake', status)
  }

  /** Looks for a newer launcher and newer apps. */
  checkForUpdates(options?: unknown): void {
    this.callShell('checkForUpdates', options)
  }

  /** The session ends: no answer will come any more. */
  release(): void {
    for (const call of this.cbmap.values()) call.reject(new SessionEndedError())
    this.cbmap.clear()
  }

  /** Takes over the viewport that a renderer reports and passes it to the session's other renderers. */
  setViewport(devicetype?: string, orientation?: string, origin?: string, physical?: boolean): void {
    if (this.session.application.phDeviceConnected && !physical && origin !== 'server') return
    if (devicetype) this.viewport.devicetype = devicetype
    if (orientation) this.viewport.orientation = orientation
    this.sendViewport(origin, physical)
  }

  sendViewport(origin?: string, physical?: boolean): void {
    const isAsked = origin === undefined && physical === undefined
    const isPhysical = physical ?? (isAsked && Boolean(this.session.application.phDeviceConnected))
    const { devicetype, orientation } = this.viewport
    const params = [devicetype, orientation, origin || 'server', isPhysical]
    this.session.sendCommands([{ obj: this.id, id: 'setViewport', cnt: { params } }])
  }

  /** Keeps a call until its answer comes; gives the id that the answer must carry. */
  gencb(call: ClientCommand, resolve: WaitingCall['resolve'], reject: WaitingCall['reject']): string {
    const cbId = generateUID24()
    this.cbmap.set(cbId, { command: { ...call, cbId }, resolve, reject })
    return cbId
  }

  /** A page that was loaded again, or that has joined, doesn't show yet what the user is asked. */
  askAgain(): void {
    for (const { command } of this.cbmap.values())
      if (command.obj === this.notification.id && QUESTIONS.has(command.id))
        this.session.sendCommands([command])
  }

  /** Settles the call that the answer belongs to, once. */
  cb({ cbId, result, error }: Readonly<Record<string, unknown>>): void {
    const call = typeof cbId === 'string' ? this.cbmap.get(cbId) : undefined
    if (!call) return
    this.cbmap.delete(cbId as string)
    if (error === undefined || error === null) {
      call.resolve(result)
      return
    }
    const text = errorText(error)
    const DeviceError = text === NO_PLUGIN || text === NO_OPERATION ? NotSupportedError : Error
    call.reject(new DeviceError(text, { cause: error }))
  }

  private findPlugin(name: string): DevicePlugin | undefined {
    const plugin = this.session.eleMap.get(`device-${name}`)
    return plugin instanceof DevicePlugin ? plugin : undefined
  }

  private callShell(method: string, parameters?: unknown): void {
    const call: ClientCommand = { obj: 'device-device', id: method }
    if (parameters !== undefined) call.cnt = parameters
    this.session.sendCommands([call])
  }

  private knownLanguage(code: string): string {
    const { languages, defaultLangCode } = this.session.application.i18m
    return languages.has(code) ? code : (defaultLangCode ?? code)
  }

  /**
   * The native shell calls this once the app has loaded, because several renderers may share a session on the cloud.
   */
  private startGuests(): void {
    const { application } = this.session
    if (!application.isOffline())
      application.sendToHost({ type: msgTypeMap.deviceMsg, cnt: { type: 'startGuests', uuid: this.uuid } })
  }
}

/** The name that the native shell gives the platform, read from the browser's user agent. */
function platformOf(userAgent: unknown): string | undefined {
  if (typeof userAgent !== 'string') return undefined
  if (userAgent.includes('Android')) return 'Android'
  return userAgent.includes('iPhone') ? 'iOS' : undefined
}
