// All apps of the launcher: finds the one that a message comes from, and tells them what happens to the phone.

import { App as Phone } from '@capacitor/app'
import type { AppConfig } from '../../common/launcher'
import { isRecord } from '../../common/values'
import { inBackground } from '../launcher/background'
import type { Launcher } from '../launcher/launcher'
import { LauncherApp } from './app'
import type { AppMessage } from './app'

export class Apps {
  /** By name, in the order in which they were added. */
  private readonly all = new Map<string, LauncherApp>()
  private isPaused = false

  constructor(private readonly launcher: Launcher) {}

  get(name: string): LauncherApp | undefined {
    return this.all.get(name)
  }

  names(): string[] {
    return [...this.all.keys()]
  }

  listen(): void {
    addEventListener('message', (event) => this.receive(event))
    inBackground(Phone.addListener('pause', () => this.pause({})))
    inBackground(Phone.addListener('resume', () => this.resume({})))
  }

  add(config: AppConfig): LauncherApp {
    const app = new LauncherApp(this.launcher, config)
    this.all.set(config.name, app)
    return app
  }

  send(message: AppMessage): void {
    for (const app of this.all.values()) app.send(message)
  }

  private receive({ source, origin, data }: MessageEvent<unknown>): void {
    if (isRecord(data) && data.source === 'shell') return
    const app = [...this.all.values()].find(({ frame }) => frame && frame.contentWindow === source)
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
}
