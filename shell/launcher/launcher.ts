// The launcher: the page that a phone opens first. It has the phone's rights, and starts the apps in frames of its own.

import type { LauncherConfiguration } from '../../common/launcher'
import { isRecord } from '../../common/values'
import { Apps } from '../apps/apps'
import { Plugins } from '../plugins/plugins'
import { store, storedJson } from './storage'

export class Launcher {
  readonly apps = new Apps(this)
  readonly plugins = new Plugins(this)
  isOffline = false

  constructor(readonly configuration: LauncherConfiguration) {}

  async start(): Promise<void> {
    this.apps.listen()
    await this.plugins.load()
    const { rootApp } = this.configuration
    if (!rootApp) return
    const app = this.apps.add(rootApp)
    if (!storedJson('parameters')) await this.fetchParameters()
    await app.start()
  }

  reload(): void {
    location.reload()
  }

  /** The parameters tell the apps where their cloud is. */
  private async fetchParameters(): Promise<void> {
    const { launcherParamsURL } = this.configuration
    if (!launcherParamsURL) return
    const answer = await fetch(launcherParamsURL, { cache: 'no-store' })
    const parameters = answer.ok ? ((await answer.json()) as unknown) : undefined
    if (!isRecord(parameters)) return
    for (const name of this.apps.names()) this.apps.get(name)?.changeParameters(parameters)
    store('parameters', parameters)
  }
}
