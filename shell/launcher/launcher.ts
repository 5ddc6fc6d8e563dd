// The launcher: the page that a phone opens first. It has the phone's rights, and starts the apps in frames of its own.

import { App as Phone } from '@capacitor/app'
import { Capacitor } from '@capacitor/core'
import type { AppConfig, LauncherConfiguration } from '../../common/launcher'
import { openUrl } from '../apps/customUrl'
import { Apps } from '../apps/apps'
import { asShipped } from '../apps/record'
import { isSigned } from '../apps/signature'
import { Plugins } from '../plugins/plugins'
import { Account } from './account'
import { inBackground } from './background'
import { Controls } from './controls'
import { Dialogs } from './dialogs'
import { Development } from './development'
import { fetchJson } from './requests'
import { isRecord } from '../../common/values'
import { within } from '../../common/within'
import { byId, Pages } from './pages'
import { forget, stored, storedJson } from './storage'
import { clickAtOnce } from './taps'

/** Milliseconds. The first start of an app waits no longer for its parameters. */
const PATIENCE = 5000
/** Milliseconds between two attempts to get the parameters. */
const RETRY_PAUSE = 5000

export class Launcher {
  readonly apps = new Apps(this)
  readonly plugins = new Plugins(this)
  readonly pages = new Pages(this)
  readonly dialogs = new Dialogs()
  readonly account = new Account(this)
  readonly development = new Development(this)
  readonly controls = new Controls(this)
  isOffline = false
  debugMode: boolean
  /** The first start has just asked for the parameters. Gives whether they have come. */
  private firstParameters: Promise<boolean> | undefined
  private retry: ReturnType<typeof setTimeout> | undefined

  constructor(readonly configuration: LauncherConfiguration) {
    this.debugMode = configuration.debugMode
  }

  /** Names the app that the launcher came with, and its version. */
  get rootVersion(): string {
    const { name, version } = this.configuration.rootApp ?? {}
    return `${name}-${version}`
  }

  /** "ios", "android" or "web". */
  get system(): string {
    return Capacitor.getPlatform()
  }

  /** A text of the configuration by its key, or by the id of the element that shows it. */
  text(key: string): string {
    const { strings } = this.configuration
    return strings[key.replaceAll('-', '_')] || strings[key] || ''
  }

  async start(): Promise<void> {
    this.apps.listen()
    this.pages.translate()
    this.controls.connect()
    if (this.system === 'ios') clickAtOnce(byId('wrapper'))
    await this.plugins.load()
    this.controls.offerScanner()
    this.apps.load()
    if (this.configuration.rootApp) await this.startRoot(this.configuration.rootApp)
    else this.openPages()
    this.checkForUpdates()
    // Addresses that the phone has got earlier come now.
    await Phone.addListener('appUrlOpen', ({ url }) => openUrl(this, url))
    await this.development.start()
  }

  /** Looks for newer apps and parameters. What is new takes over when the apps are started the next time. */
  checkForUpdates(): void {
    const { launcherUpdateURL, launcherParamsURL } = this.configuration
    if (launcherUpdateURL) {
      console.log('Updating launcher...')
      inBackground(this.fetchRecords(launcherUpdateURL))
    }
    if (launcherParamsURL) inBackground(this.renewParameters(launcherParamsURL))
    this.apps.checkForUpdates()
  }

  /** Fetches records of apps, one or a list, and applies those of the publishers whom this launcher trusts. */
  async fetchRecords(url: string): Promise<void> {
    const found = await fetchJson(url)
    if (found) await this.takeRecords(Array.isArray(found) ? found : [found], url)
  }

  /** `source`: the address that theirs are relative to. `hideOthers`: the list is a complete one. */
  async takeRecords(records: readonly unknown[], source: string, hideOthers = false): Promise<void> {
    const base = new URL(source, location.href)
    const signed: AppConfig[] = []
    for (const record of records as AppConfig[])
      if (isRecord(record) && (await isSigned(record, this.configuration.publishers)))
        signed.push({ ...record, ...(record.url && { url: new URL(record.url, base).href }) })
      else console.warn('The record of an app has no valid signature')
    this.apps.change(signed, hideOthers)
  }

  setOffline(isOffline: boolean): void {
    if (isOffline === this.isOffline) return
    this.isOffline = isOffline
    this.controls.showNetwork()
    if (!isOffline) inBackground(this.account.refresh())
  }

  /** With no app on the screen, the phone's back button is for the launcher's own pages. */
  onBackButton(): void {
    if (this.pages.page === 'connection') this.development.close()
    else if (this.pages.hasForm()) this.pages.goBack()
    else inBackground(Phone.exitApp())
  }

  /** `ended`: the app whose end is the reason. */
  reload(ended: string): void {
    this.development.keepFor(ended)
    location.reload()
  }

  private async startRoot(rootApp: AppConfig): Promise<void> {
    const [kept, expected] = [stored('rootVersion'), this.rootVersion]
    if (stored('root') && kept !== expected) {
      console.warn(`Localstorage root app does not match: ${kept} is not ${expected}`)
      forget('root')
      forget('rootVersion')
    }
    // The list of apps may have been lost.
    if (!this.apps.get(stored('root') ?? '')) forget('root')
    const name = stored('root') ?? rootApp.name
    if (stored('root')) console.log('Launching updated root app')
    else {
      console.log('Launching original root app')
      this.apps.change([rootApp.online ? rootApp : asShipped(rootApp)])
    }
    // Without them an app doesn't know where its cloud is.
    const { launcherParamsURL, parameters } = this.configuration
    if (!storedJson('parameters')) {
      if (parameters) this.apps.changeParameters(parameters)
      if (launcherParamsURL) {
        this.firstParameters = this.fetchParameters(launcherParamsURL)
        await within(PATIENCE, this.firstParameters)
      }
    }
    await this.apps.get(name)?.start()
  }

  private openPages(): void {
    this.account.start()
    this.pages.open()
  }

  private async renewParameters(url: string): Promise<void> {
    const first = this.firstParameters
    this.firstParameters = undefined
    if (await first) return
    console.log('Updating launcher params...')
    if (await this.fetchParameters(url)) return
    // Until they have come for the first time, an app has no maps and takes no cards.
    clearTimeout(this.retry)
    this.retry = setTimeout(() => inBackground(this.renewParameters(url)), RETRY_PAUSE)
  }

  private async fetchParameters(url: string): Promise<boolean> {
    const parameters = await fetchJson(url)
    const hasCome = isRecord(parameters)
    if (hasCome) this.apps.changeParameters(parameters)
    return hasCome
  }
}
