// All apps of the launcher: finds the one that a message comes from, tells them what happens to the phone, and keeps their
// records between the launcher's starts.

import { App as Phone } from '@capacitor/app'
import type { AppConfig } from '../../common/launcher'
import { isRecord } from '../../common/values'
import { removeDatabases } from '../files/databaseFiles'
import { removeFolder, removeFolders } from '../files/folders'
import { inBackground } from '../launcher/background'
import type { Launcher } from '../launcher/launcher'
import { store, storedJson } from '../launcher/storage'
import { LauncherApp } from './app'
import type { AppMessage } from './app'
import { chooseRecords } from './choice'
import { isShipped, keptRecord } from './record'
import type { AppRecord } from './record'
import { changeApp, finishInstallation } from './versions'

/** Milliseconds between the return to the launcher and its look for new versions. */
const UPDATE_DELAY = 1000
/** It names folders. */
const NAME = /^[\w-]+$/

export class Apps {
  /** By name, in the order in which they were added. */
  private readonly all = new Map<string, LauncherApp>()
  private isPaused = false
  private backIgnoredUntil = 0

  constructor(private readonly launcher: Launcher) {}

  get(name: string): LauncherApp | undefined {
    return this.all.get(name)
  }

  names(): string[] {
    return [...this.all.keys()]
  }

  isAnyLoaded(): boolean {
    return [...this.all.values()].some(({ isLoaded }) => isLoaded)
  }

  listen(): void {
    addEventListener('message', (event) => this.receive(event))
    const listeners = [
      Phone.addListener('pause', () => this.pause({})),
      Phone.addListener('resume', () => {
        this.resume({})
        setTimeout(() => this.launcher.checkForUpdates(), UPDATE_DELAY)
      }),
      Phone.addListener('backButton', () => this.goBack()),
    ]
    // On an iPhone something may lie over the launcher, which isn't in the background then.
    if (this.launcher.system === 'ios')
      listeners.push(
        Phone.addListener('appStateChange', ({ isActive }) =>
          isActive ? this.resume({ active: true }) : this.pause({ resign: true }),
        ),
      )
    inBackground(Promise.all(listeners))
  }

  /** Brings back the apps as they were when the launcher ended. */
  load(): void {
    const records = storedJson('apps')
    for (const record of Array.isArray(records) ? records : []) this.add(record as AppRecord)
    for (const app of this.all.values()) finishInstallation(app)
  }

  save(): void {
    const records = Array.from(this.all.values(), ({ config }) => keptRecord(config))
    store('apps', records.filter(Boolean))
  }

  /**
   * Applies records of apps, and adds those that are new. The caller answers for where they come from. `hideOthers`: the list
   * is a complete one.
   */
  change(records: readonly AppConfig[], hideOthers = false): void {
    const apps = [...this.all.values()]
    if (hideOthers) for (const { config } of apps) if (!config.beta) config.visible = false
    for (const record of chooseRecords(records, storedJson('segments'))) {
      if (typeof record.name !== 'string' || !NAME.test(record.name)) {
        console.warn('An app has no name that the launcher can use')
        continue
      }
      const config = { ...record, inplace: isInPlace(record, this.launcher.system) }
      if (!config.ide && !config.root) config.visible = true
      const app = this.all.get(config.name)
      if (app) changeApp(app, config)
      else this.addNew(config)
    }
    for (const app of this.all.values()) app.update()
    this.save()
  }

  delete(name: string): void {
    const app = this.all.get(name)
    if (!app) return
    app.config.visible = false
    app.update()
    this.all.delete(name)
    this.save()
    if (!app.config.online)
      inBackground(Promise.all([removeFolder(`apps/${name}`), removeFolders(name), removeDatabases(name)]))
  }

  /** Shows all apps in the list. One that needs a network may have lost or got it since. */
  show(): void {
    for (const app of this.all.values()) app.update()
    this.filter('')
  }

  /** Shows only the apps with this text in their names. */
  filter(text: string): void {
    const found = [...this.all.values()].filter((app) => app.filter(text))
    this.launcher.pages.showList(found.length > 0 || text !== '')
  }

  send(message: AppMessage): void {
    for (const app of this.all.values()) app.send(message)
  }

  /** Tells all apps what has changed on the device. `client`: only their renderers. */
  report(properties: object, client = false): void {
    for (const app of this.all.values()) app.report(properties, client)
  }

  changeParameters(parameters: Readonly<Record<string, unknown>>): void {
    for (const app of this.all.values()) app.changeParameters(parameters)
    store('parameters', parameters)
  }

  /** Looks for newer records at the addresses that the apps have of their own. */
  checkForUpdates(): void {
    for (const { config, name } of this.all.values()) {
      if (!config.updateURL) continue
      console.log(`Updating app ${name}...`)
      inBackground(this.launcher.fetchRecords(config.updateURL))
    }
  }

  /** A scanner closes with the same button. */
  ignoreBackButton(milliseconds = 0): void {
    this.backIgnoredUntil = Date.now() + milliseconds
  }

  private addNew(config: AppConfig): void {
    const app = this.add({ ...config, installed: isShipped(config) && config.installed === true })
    // They may have come before the app.
    const parameters = storedJson('parameters')
    if (isRecord(parameters)) app.changeParameters(parameters)
    finishInstallation(app)
  }

  private add(config: AppRecord): LauncherApp {
    const app = new LauncherApp(this.launcher, config)
    this.all.set(config.name, app)
    app.update()
    return app
  }

  private receive({ source, origin, data }: MessageEvent<unknown>): void {
    const isOwn = isRecord(data) && data.source === 'shell'
    if (!data || isOwn || (typeof data === 'string' && data.startsWith('setImmediate$'))) return
    const app = [...this.all.values()].find(
      ({ frame, config }) =>
        frame && (frame.contentWindow === source || (config.inplace === true && source === window)),
    )
    if (app?.origin === origin) app.receive(data)
  }

  private pause(content: object): void {
    if (this.isPaused) return
    this.isPaused = true
    this.send({ id: 'onPause', content })
  }

  private resume(content: object): void {
    if (!this.isPaused) return
    this.isPaused = false
    this.send({ id: 'onResume', content })
  }

  private goBack(): void {
    if (Date.now() < this.backIgnoredUntil || this.launcher.dialogs.dismiss()) return
    const isRunning = [...this.all.values()].some(({ frame }) => frame)
    // The launcher's page and its frames share one history, and that of a frame with a page from elsewhere can't be reached.
    if (isRunning) history.back()
    else this.launcher.onBackButton()
  }
}

/** A record may name the systems on which the app shares the launcher's window. */
function isInPlace({ inplace }: AppConfig, system: string): boolean | undefined {
  return typeof inplace === 'string' ? inplace.includes(system) : inplace
}
