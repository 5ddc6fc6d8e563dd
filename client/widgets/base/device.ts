// The renderer's device object. It tells the session on what device the page runs, passes device calls to the native
// shell or its emulator, and gives page and session the same viewport.

import { moment } from '../../../common/moment'
import type { ClientCommand, DeviceProperties } from '../../../common/protocol'
import { nextTurn } from '../../../common/turns'
import { isRecord } from '../../../common/values'
import type { Client } from '../../client'
import { callOperation, declareCommands } from '../../commands/clientObject'
import { getCookie, writeCookie } from '../../browser/cookies'
import { FIRST_LOOK, readFirstRows } from '../../firstLook/firstLook'
import { currencyPattern, dayNames, monthNames, numberPattern } from '../../texts/locale'
import type { ClientDevice } from '../../ports'
import { postToPreview } from '../../session/preview'
import { detectDevice, isMobileAgent } from './deviceDetection'
import { watchBattery, watchNetwork } from './deviceSensors'
import { WindowShell } from './shell'
import type { Shell, ShellMessage } from './shell'
import { ShellEmulator } from './shellEmulator/shellEmulator'

export type Orientation = 'vertical' | 'horizontal'

/** An element that gets some messages of the shell before the session does. */
export interface ShellListener {
  readonly id: string
  handleRegisteredEvent(message: ShellMessage): void
}

const PREVIEW_PAGE = '/preview.html'
const UUID_COOKIE_DAYS = 999
/** After a turn of the device, a phone's web view has its new size only after so many milliseconds. */
const MEASURE_DELAY = 100
/** Messages of a shell that the renderer handles itself. All others are for the session. */
const CLIENT_MESSAGES = new Set(['startWithCookies', 'setProp'])

const deviceCommands: ReadonlySet<string> = declareCommands<Device>([
  'setProp',
  'onChangeKeyboardVisibility',
  'setViewport',
  'sendViewport',
  'updateProp',
  'changeOrientation',
  'onBackButton',
  'updateAppuiClasses',
  'lockOrientation',
  'unlockOrientation',
])

export class Device implements ClientDevice {
  readonly id = 'device-ui'
  readonly commands = deviceCommands

  readonly isMobile: boolean
  readonly insideShell: boolean
  readonly isPWA: boolean
  readonly shell: Shell
  readonly userAgent: string
  readonly ua: string
  readonly operatingSystem: string
  readonly operatingSystemVersion: string
  readonly version: string
  readonly type: 'desktop' | 'smartphone' | 'tablet'
  readonly browserName: string
  readonly browserVersion: string | number
  readonly model: string | undefined
  readonly language = navigator.language
  readonly platform = navigator.platform
  /** "it_IT". */
  readonly locale: string | undefined = navigator.language?.replace('-', '_')
  readonly monthNames = monthNames(this.locale)
  /** From Sunday on. */
  readonly dayNames = dayNames(this.locale)
  readonly numberPattern = numberPattern(this.locale)
  readonly currencyPattern = currencyPattern(this.locale)
  /** An id of this browser. A native shell knows a better one for its device. */
  readonly uuid: string | undefined

  deviceOrientation: Orientation | undefined = mediaMatches('(orientation: landscape)')
    ? 'horizontal'
    : 'vertical'
  screenWidth = screen.width
  screenHeight = screen.height
  clientWidth = innerWidth
  clientHeight = innerHeight
  batteryLevel: number | undefined
  isPlugged: boolean | undefined
  networkState: string | undefined
  /** Last viewport set by the session or by the development preview. */
  viewportParams: { devicetype?: string; orientation?: Orientation } = {}
  keyboardHeight: number | undefined
  /** The app that the launcher starts first. */
  rootApp = false
  /** Called when the keyboard appears or disappears. A widget set can replace it. */
  onChangeKeyboardVisibility: (isVisible: boolean) => void = () => {}

  /** Whether the development preview simulates a phone. */
  private isMobilePreview: boolean | undefined
  /** For each listening element, the messages that it wants. */
  private readonly registeredEleMap = new Map<string, readonly string[]>()
  private followsOrientation = false
  private isScreenMeasured = false

  constructor(
    private readonly client: Client,
    /** Further origins whose pages may be the native shell around this one. */
    shellOrigins: readonly string[] = [],
  ) {
    const { userAgent, appName } = navigator
    this.isMobile = isMobileAgent(userAgent) || 'ontouchstart' in window || navigator.maxTouchPoints > 0
    const shell = this.isMobile || client.resourceHome ? findShell(client, shellOrigins) : undefined
    this.insideShell = shell !== undefined
    this.shell = shell ?? new ShellEmulator(client, (message) => this.onMessage(message))
    if (this.isMobile && isFramed()) prepareHistory()
    this.isPWA = !this.insideShell && client.isOffline() && isInstalled()

    const detected = detectDevice({ userAgent, appName, isMobile: this.isMobile, isPWA: this.isPWA })
    this.userAgent = detected.userAgent
    this.ua = detected.ua
    this.operatingSystem = detected.operatingSystem
    this.operatingSystemVersion = detected.operatingSystemVersion
    this.version = detected.version
    this.type = detected.type
    this.browserName = detected.browserName
    this.browserVersion = detected.browserVersion
    this.model = detected.model
    if (!this.insideShell) this.uuid = browserIdentity()

    this.watchSensors()
    if (this.operatingSystem === 'ios' || this.operatingSystem === 'android')
      client.root.classList.add(`platform-${this.operatingSystem}`)
    window.addEventListener('message', (event) => this.onWindowMessage(event))
  }

  getProp(): DeviceProperties {
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
    const properties: DeviceProperties = {
      userAgent: this.userAgent,
      ua: this.ua,
      screenWidth: this.screenWidth,
      screenHeight: this.screenHeight,
      clientWidth: this.clientWidth,
      clientHeight: this.clientHeight,
      language: this.language,
      platform: this.platform,
      deviceType: this.type,
      _isMobile: this.isMobile || this.isMobilePreview === true,
      _isInsideShell: this.insideShell,
      deviceOrientation: this.deviceOrientation,
      browserVersion: String(this.browserVersion),
      browserName: this.browserName,
      operatingSystem: this.operatingSystem,
      operatingSystemVersion: this.operatingSystemVersion,
      timeZone,
      locale: this.locale,
      monthNames: [...this.monthNames],
      dayNames: [...this.dayNames],
      firstDayOfWeek: this.dayNames[1],
      version: this.version,
      model: this.model,
      timezone: zoneAbbreviation(timeZone),
      isDayLightSavingTime: isDayLightSavingTime(new Date()),
      numberPattern: { ...this.numberPattern },
      currencyPattern: { ...this.currencyPattern },
      isPWA: this.isPWA,
      showsFirstLook: document.getElementById(FIRST_LOOK) !== null,
    }
    const firstRows = readFirstRows()
    if (firstRows) properties.firstRows = firstRows
    if (this.uuid) properties.uuid = this.uuid
    return properties
  }

  /** Measures again and reports all properties. `physical`: the device itself has changed, and not a simulated one. */
  updateProp(physical = false): void {
    const { devicetype = 'none' } = this.viewportParams
    const { operatingSystem: system } = this
    if (system === 'ios') this.client.root.classList.add('platform-ios', 'ios')
    if (system === 'android') this.client.root.classList.add('platform-android', 'md')
    if (physical || devicetype === 'none' || this.isMobile)
      setTimeout(() => this.measure(true), this.client.isOffline() ? MEASURE_DELAY : 0)
    else this.measure(false)
  }

  updateAppuiClasses(): void {
    const { darkMode, ionIcons } = this.client.mainFrame.theme ?? {}
    const isDark = darkMode === 'auto' ? mediaMatches('(prefers-color-scheme: dark)') : darkMode !== 'false'
    this.client.root.classList.toggle('dark-mode', Boolean(darkMode) && isDark)
    this.client.root.classList.toggle('ionIcon5', ionIcons === '5')
  }

  /** Runs a command for the device object. All other device calls go to the shell. */
  processRequest(command: ClientCommand): void {
    if (command.obj !== this.id) {
      this.shell.post(command)
      return
    }
    const { cnt, content } = command
    const params = isRecord(cnt) && Array.isArray(cnt.params) ? (cnt.params as unknown[]) : [cnt ?? content]
    callOperation(this, command.id, params)
  }

  postToShell(message: unknown): void {
    this.shell.post(message)
  }

  /** Handles a message of the shell. Listening elements get it first, then the renderer or the session. */
  onMessage(message: ShellMessage): void {
    for (const [id, messages] of this.registeredEleMap) {
      const listener = this.client.eleMap.get(id) as Partial<ShellListener> | undefined
      if (messages.includes(message.id)) listener?.handleRegisteredEvent?.(message)
    }
    const { mainFrame } = this.client
    if (message.client) {
      const { obj, id, cnt, content } = message
      if (CLIENT_MESSAGES.has(id)) mainFrame.processRequest([{ obj, id, cnt, content }])
      else console.warn(`The shell's message ${id} is not one that the renderer runs`)
      return
    }
    // Only the phone's own application side takes parameters from the shell. A server doesn't.
    if (message.id === 'handleChangedAppParamOffline' && !this.client.isOffline()) return
    mainFrame.sendEvents([message])
  }

  registerElement(element: ShellListener, ids: readonly string[]): void {
    this.registeredEleMap.set(element.id, ids)
  }

  unregisterElement(element: ShellListener): void {
    this.registeredEleMap.delete(element.id)
  }

  /** Properties that the shell sets for the renderer. */
  setProp(prop: { keyboardHeight?: number; rootApp?: boolean; keyboard?: boolean }): void {
    if (prop.keyboardHeight) this.keyboardHeight = prop.keyboardHeight
    if (prop.rootApp) this.rootApp = true
    if (prop.keyboard !== undefined) this.onChangeKeyboardVisibility(prop.keyboard)
  }

  /** Sets the session's viewport. `origin`: the renderer where the change has begun, or "server". */
  setViewport(devicetype?: string, orientation?: Orientation, origin?: string, physical = false): void {
    if (origin === this.client.id) return
    this.client.root.style.visibility = 'visible'
    if (this.isMobile && !this.followsOrientation) {
      this.followsOrientation = true
      this.changeOrientation()
      window.addEventListener('orientationchange', () => this.changeOrientation())
      return
    }
    const isUndecided = devicetype === 'none'
    this.viewportParams.devicetype = !devicetype || isUndecided ? 'desktop' : devicetype
    if (orientation) this.viewportParams.orientation = orientation
    if (origin !== 'server' || physical) this.tellPreview(physical)
    else if (isUndecided) postToPreview('getSelectedDevice')
  }

  /** Reports a viewport. `isMobile` comes only from the preview's simulated devices. */
  sendViewport(devicetype?: string, orientation?: Orientation, isMobile?: boolean): void {
    if (this.client.editor?.isEditing()) return
    const { mainFrame, id: origin } = this.client
    const content = { devicetype, orientation, origin, physical: this.isMobile }
    mainFrame.sendEvents([{ id: 'onChangeViewport', content }])
    if (isMobile === undefined) return
    if (this.isMobilePreview === undefined) this.report({ _isMobile: isMobile, isPreview: true })
    this.isMobilePreview = isMobile
  }

  changeOrientation(): void {
    this.sendViewport(this.type, this.getPhDevOrientation())
  }

  getPhDevOrientation(): Orientation {
    const { orientation = screen.orientation?.angle } = window as { orientation?: number }
    return Math.abs(orientation ?? 0) % 180 === 90 ? 'horizontal' : 'vertical'
  }

  /** Browsers allow this only to an installed web app in full screen. The native shell has a plugin for it. */
  async lockOrientation(orientation: string): Promise<void> {
    const { lock } = lockable()
    if (!this.isPWA || !lock || !document.documentElement.requestFullscreen) return
    try {
      await document.documentElement.requestFullscreen()
      await lock.call(screen.orientation, orientation)
    } catch {
      // The browser or the user has refused. The app works in any orientation.
    }
  }

  unlockOrientation(): void {
    lockable().unlock?.call(screen.orientation)
  }

  onBackButton(): void {
    history.back()
  }

  private measure(physical: boolean): void {
    const { root, clientType } = this.client
    this.deviceOrientation = physical ? this.getPhDevOrientation() : this.viewportParams.orientation
    this.clientWidth = root.clientWidth
    this.clientHeight = root.clientHeight
    if (!this.isScreenMeasured) {
      this.isScreenMeasured = true
      const [width, height] = physical ? [screen.width, screen.height] : [this.clientWidth, this.clientHeight]
      const isVertical = this.deviceOrientation === 'vertical'
      this.screenWidth = isVertical ? width : height
      this.screenHeight = isVertical ? height : width
    }
    if (clientType !== 'guest') this.report(this.getProp())
  }

  private watchSensors(): void {
    watchNetwork((networkState) => {
      this.networkState = networkState
      // This first runs while the main frame, which sends the report, is still being built.
      nextTurn(() => this.report({ networkState }))
    })
    watchBattery((state) => {
      Object.assign(this, state)
      this.report(state)
    })
  }

  private report(properties: object): void {
    this.client.mainFrame.sendEvents([{ id: 'onSetDeviceProperties', content: { properties } }])
  }

  private onWindowMessage(event: MessageEvent<unknown>): void {
    if (this.shell instanceof WindowShell) {
      const message = event.data as ShellMessage
      if (this.shell.sent(event) && (message.destination ?? 'app') === 'app') this.onMessage(message)
      return
    }
    // Scripts of this page post messages to their own window, to do something later.
    const isForeign = event.source !== window
    if (!isForeign || this.client.mainFrame.theme?.allowCrossDomainCommands !== 'true') return
    const query = isRecord(event.data) ? { ...event.data, mode: 'client' } : event.data
    if (isRecord(query) && (query.destination ?? 'app') !== 'app') return
    this.client.mainFrame.sendEvents([{ id: 'onCommand', content: { query } }])
  }

  private tellPreview(physical: boolean): void {
    const { devicetype, orientation } = this.viewportParams
    postToPreview(`changedevice:${devicetype === 'desktop' ? devicetype : `${devicetype}-${orientation}`}`)
    if (physical) postToPreview('blockui')
  }
}

function findShell(client: Client, shellOrigins: readonly string[]): WindowShell | undefined {
  const origins = [location.origin, ...shellOrigins]
  if (client.resourceHome) return new WindowShell(window, origins)
  const { userAgent } = navigator
  const isSafari = userAgent.includes('like Mac OS X') && userAgent.includes('Safari')
  if (!isFramed() || isInPreview() || isSafari) return undefined
  const shell = new WindowShell(window.parent, origins)
  return shell.isAllowed() ? shell : undefined
}

function isFramed(): boolean {
  return window.parent !== window
}

function isInPreview(): boolean {
  try {
    return isFramed() && window.parent.location.pathname.indexOf(PREVIEW_PAGE) > 0
  } catch {
    // The page of a native shell has another origin.
    return false
  }
}

/** In a shell, going back to an entry without state ends the app. */
function prepareHistory(): void {
  history.replaceState(null, '')
  history.pushState({ url: 'base' }, '')
}

function isInstalled(): boolean {
  const { standalone } = navigator as { standalone?: boolean }
  return standalone === true || mediaMatches('(display-mode: standalone)') || innerHeight / outerHeight > 0.9
}

function browserIdentity(): string {
  const known = getCookie('uuid')
  if (known) return known
  const digits = crypto.getRandomValues(new Uint8Array(16))
  const identity = Array.from(digits, (digit) => (digit % 16).toString(16)).join('')
  writeCookie('uuid', identity, { expires: new Date(Date.now() + UUID_COOKIE_DAYS * 86_400_000) })
  return identity
}

/** "CET". The date library only has the data of some zones. */
function zoneAbbreviation(timeZone: string): string {
  if (moment.tz.zone(timeZone)) return moment.tz(timeZone).zoneAbbr()
  const parts = new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'short' }).formatToParts()
  return parts.find(({ type }) => type === 'timeZoneName')?.value ?? ''
}

/** Summer is the half of the year in which clocks are ahead, whichever side of the equator it is. */
function isDayLightSavingTime(now: Date): boolean {
  // Minutes by which the local time is behind UTC.
  const [january, july] = [0, 6].map((month) => new Date(now.getFullYear(), month, 1).getTimezoneOffset())
  return now.getTimezoneOffset() < Math.max(january!, july!)
}

function mediaMatches(query: string): boolean {
  return window.matchMedia(query).matches
}

/** The standard's type library lacks this function, and so do some browsers. */
function lockable(): { lock?: (orientation: string) => Promise<void>; unlock?: () => void } {
  return (screen.orientation ?? {}) as unknown as ReturnType<typeof lockable>
}
