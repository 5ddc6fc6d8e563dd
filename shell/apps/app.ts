// An app of the launcher. While it runs it has a frame in the launcher's page. Both talk by messages of their windows.

import { App as Phone } from '@capacitor/app'
import type { ClientCommand, ClientEvent } from '../../common/protocol'
import { isRecord } from '../../common/values'
import { folderAddress } from '../files/addresses'
import { inBackground } from '../launcher/background'
import type { Launcher } from '../launcher/launcher'
import { AppBox } from './box'
import { writeCookie } from './cookies'
import { FIRST_PAGE } from './record'
import type { AppRecord } from './record'
import { countStart, keepVersion, replaceLost, takeOver } from './versions'

/** What the launcher says to an app: an event for its session, or with `client` a command for its renderer. */
export type AppMessage = ClientEvent & { client?: boolean; cnt?: unknown }

/** The page that becomes the app's. Phones show no page of what is installed, only what a page loads. */
const FRAME_PAGE = 'apps/frame.html'
/** Milliseconds in which an app that has ended leaves the screen. */
const LEAVING = { root: 10, other: 700 }
const PARAMETER_DAYS = 10_000

export class LauncherApp {
  frame: HTMLIFrameElement | undefined
  /** The app has reported that it runs. */
  isLoaded = false
  /** The id of the app's session. */
  sid = ''
  isInstalling = false
  /** Why the last installation has failed. */
  error = ''
  /** The version whose package was wrong. */
  refused = ''
  private isStopped = false
  /** What the app shall be told once it runs. */
  private startParameters: Record<string, unknown> | undefined
  private kick: ReturnType<typeof setTimeout> | undefined
  /** The app has ended, and is about to leave the screen. */
  private leaving: ReturnType<typeof setTimeout> | undefined
  private readonly box = new AppBox(this)

  constructor(
    readonly launcher: Launcher,
    public config: AppRecord,
  ) {}

  get name(): string {
    return this.config.name
  }

  /** The site of the app's page. Another page that its frame has moved to gets no messages, and none of its calls count. */
  get origin(): string {
    return this.config.online ? new URL(this.config.url!, location.href).origin : location.origin
  }

  get canStart(): boolean {
    return this.config.online ? !this.launcher.isOffline : this.config.installed === true
  }

  /** The address of the folder with the app's code. It ends with a slash. */
  async codeAddress(): Promise<string> {
    const { dir, name } = this.config
    const shipped = this.launcher.configuration.rootFolder ?? `apps/${name}/`
    return dir ? folderAddress(dir) : new URL(shipped, location.href).href
  }

  /** Opens the app, or tells the running one its new parameters. */
  async start(parameters?: Record<string, unknown>): Promise<void> {
    // Otherwise it would leave the screen as if it had ended again.
    if (this.leaving) this.remove()
    this.isStopped = false
    this.startParameters = parameters
    if (this.frame) {
      // Its page begins anew, and hears everything again once it runs. Without a network it would be lost.
      if (this.config.online && this.canStart) {
        const url = this.config.url!
        // A browser stays on the page when its address leads to a part of it.
        this.isLoaded &&= url.includes('#')
        this.frame.src = url
      }
      this.passParameters()
      return
    }
    takeOver(this)
    if (!this.canStart) return
    countStart(this)
    await this.open()
    this.update()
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
    const isRoot = this.config.root === true
    this.isStopped = true
    this.startParameters = undefined
    // Only Android lets apps end the launcher.
    if (isRoot && byItself && this.launcher.system === 'android') {
      inBackground(Phone.exitApp())
      return
    }
    if (byItself) this.launcher.pages.waitForPreview()
    this.isLoaded = false
    this.launcher.pages.showBehind(false)
    if (!isRoot) this.frame?.classList.remove('effect-moveFromRight')
    clearTimeout(this.leaving)
    this.leaving = setTimeout(() => this.remove(), isRoot ? LEAVING.root : LEAVING.other)
    this.launcher.plugins.stopApp(this)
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
    const names = this.launcher.apps.names()
    writeCookie(this.name, 'app_params', JSON.stringify(parameters), PARAMETER_DAYS, names)
  }

  /** Shows the app's state in the list of apps. */
  update(): void {
    this.box.update()
  }

  /** Gives whether the name contains the text, in capitals or not. The box of any other app is hidden. */
  filter(text: string): boolean {
    const isFound = this.name.toUpperCase().includes(text.toUpperCase())
    this.box.filter(isFound)
    return isFound
  }

  private async open(): Promise<void> {
    const { online, url, version = '', root, kick, id = this.name } = this.config
    const frame = document.createElement('iframe')
    this.frame = frame
    frame.id = id
    frame.className = root ? 'app-ui root' : 'app-ui'
    frame.allow = 'camera; microphone; geolocation; clipboard-read; clipboard-write'
    if (!online) {
      frame.dataset.page = (await this.codeAddress()) + FIRST_PAGE
      frame.addEventListener('missing', () => {
        frame.remove()
        this.frame = undefined
        inBackground(replaceLost(this))
      })
    }
    frame.src = online ? url! : `${FRAME_PAGE}?${version}`
    if (online && kick && this.launcher.system === 'ios')
      this.kick = setTimeout(() => (frame.src = url!), kick)
    document.body.append(frame)
  }

  private remove(): void {
    clearTimeout(this.leaving)
    this.leaving = undefined
    const { plugins, system } = this.launcher
    // The launcher's own pages begin below it.
    if (system !== 'web' && plugins.has('StatusBar'))
      inBackground(plugins.ask('statusBar', 'overlaysWebView', { status: false }))
    this.frame?.remove()
    this.frame = undefined
    if (this.config.root) this.launcher.reload(this.name)
    else this.update()
  }

  private onStarted(parameters: unknown): void {
    clearTimeout(this.kick)
    if (isRecord(parameters) && typeof parameters.sid === 'string') this.sid = parameters.sid
    if (this.isLoaded) return
    this.isLoaded = true
    keepVersion(this)
    // The root app has been in sight since it had something to show.
    if (!this.config.root) {
      this.launcher.pages.showBehind(true)
      this.frame?.classList.add('effect-moveFromRight')
    }
    this.launcher.plugins.startApp(this)
    this.send({ obj: 'device-ui', id: 'startGuests' })
    this.passParameters()
    this.update()
  }

  private passParameters(): void {
    if (!this.startParameters || !this.isLoaded) return
    this.send({ id: 'onCommand', content: { query: this.startParameters } })
    this.startParameters = undefined
  }
}
