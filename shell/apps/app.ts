// An app of the launcher. While it runs it has a frame in the launcher's page. Both talk by messages of their windows.

import { App as Phone } from '@capacitor/app'
import { Capacitor } from '@capacitor/core'
import type { AppConfig } from '../../common/launcher'
import type { ClientCommand, ClientEvent } from '../../common/protocol'
import { isRecord } from '../../common/values'
import { writeCookie } from './cookies'
import { folderAddress } from '../files/addresses'
import { inBackground } from '../launcher/background'
import type { Launcher } from '../launcher/launcher'

/** What the launcher says to an app: an event for its session, or with `client` a command for its renderer. */
export type AppMessage = ClientEvent & { client?: boolean; cnt?: unknown }

/** The page that becomes the app's. Phones show no page of what is installed, only what a page loads. */
const FRAME_PAGE = 'apps/frame.html'
const FIRST_PAGE = 'client/offlineLocal.html'
/** Milliseconds in which an app that has ended leaves the screen. */
const LEAVING = { root: 10, other: 700 }
const PARAMETER_DAYS = 10_000

export class LauncherApp {
  frame: HTMLIFrameElement | undefined
  /** The app has reported that it runs. */
  isLoaded = false
  isStopped = false
  /** The id of the app's session. */
  sid = ''
  /** What the app shall be told once it runs. */
  private startParameters: Record<string, unknown> | undefined

  constructor(
    readonly launcher: Launcher,
    public config: AppConfig,
  ) {}

  get name(): string {
    return this.config.name
  }

  /** The site of the app's page. Another page that its frame has moved to gets no messages, and none of its calls count. */
  get origin(): string {
    return this.config.online ? new URL(this.config.url!, location.href).origin : location.origin
  }

  /** The address of the folder with the app's code. It ends with a slash. */
  async codeAddress(): Promise<string> {
    const { dir, name } = this.config
    const shipped = this.launcher.configuration.rootFolder ?? `apps/${name}/`
    return dir ? folderAddress(dir) : new URL(shipped, location.href).href
  }

  async start(parameters?: Record<string, unknown>): Promise<void> {
    const { online, installed, url, version = '', root } = this.config
    this.isStopped = false
    this.startParameters = parameters
    if (this.frame) {
      if (online) this.frame.src = url!
      this.passParameters()
      return
    }
    if (online ? this.launcher.isOffline : !installed) return
    const frame = document.createElement('iframe')
    this.frame = frame
    frame.id = this.config.id ?? this.name
    frame.className = root ? 'app-ui root' : 'app-ui'
    frame.allow = 'camera; microphone; geolocation; clipboard-read; clipboard-write'
    if (!online) frame.dataset.page = (await this.codeAddress()) + FIRST_PAGE
    frame.src = online ? url! : `${FRAME_PAGE}?${version}`
    document.body.append(frame)
  }

  /** Handles a message that has come from the app's window. */
  receive(message: unknown): void {
    if (message === 'appStopped' && this.isLoaded) this.stop(true)
    if (!isRecord(message)) return
    if (message.viewmsg === 'appStarted') this.onStarted(message.params)
    else if (typeof message.obj === 'string' && typeof message.id === 'string')
      inBackground(this.launcher.plugins.run(this, message as unknown as ClientCommand))
  }

  /** `byItself`: the app has asked to end. */
  stop(byItself = false): void {
    this.isStopped = true
    this.startParameters = undefined
    if (this.config.root && byItself && Capacitor.getPlatform() === 'android') {
      inBackground(Phone.exitApp())
      return
    }
    this.isLoaded = false
    setTimeout(() => this.remove(), this.config.root ? LEAVING.root : LEAVING.other)
    this.launcher.plugins.stopApp(this)
  }

  remove(): void {
    this.frame?.remove()
    this.frame = undefined
    if (this.config.root) this.launcher.reload()
  }

  send(message: AppMessage): void {
    if (this.isStopped) return
    const sent = { destination: 'app', ...message, source: 'shell' }
    this.frame?.contentWindow?.postMessage(sent, this.origin)
  }

  /** Reports properties of the device to the app's session, or with `client` to its renderer. */
  report(properties: object, client = false): void {
    const message = { obj: 'device-ui', content: properties }
    if (client) this.send({ ...message, id: 'setProp', client })
    else for (const id of ['setProp', 'onChange']) this.send({ ...message, id })
  }

  /** The app keeps them for its next start, too. */
  changeParameters(parameters: Readonly<Record<string, unknown>>): void {
    for (const [par, value] of Object.entries(parameters))
      this.send({ id: 'handleChangedAppParamOffline', content: { par, new: value } })
    writeCookie(this.name, 'app_params', JSON.stringify(parameters), PARAMETER_DAYS)
  }

  private onStarted(parameters: unknown): void {
    if (isRecord(parameters) && typeof parameters.sid === 'string') this.sid = parameters.sid
    if (this.isLoaded) return
    this.isLoaded = true
    this.frame?.classList.add(this.config.root ? 'effect-fadeIn' : 'effect-moveFromRight')
    this.launcher.plugins.startApp(this)
    this.send({ obj: 'device-ui', id: 'startGuests' })
    this.passParameters()
  }

  private passParameters(): void {
    if (!this.startParameters || !this.isLoaded) return
    this.send({ id: 'onCommand', content: { query: this.startParameters } })
    this.startParameters = undefined
  }
}
