// How an app gets a new version. It's prepared beside the present one, which goes on undisturbed, and takes over when the app
// is started the next time. Whatever fails or is interrupted on the way leaves the present version as it is.

import type { AppConfig } from '../../common/launcher'
import { inBackground } from '../launcher/background'
import { store } from '../launcher/storage'
import { errorText } from '../plugins/errors'
import type { LauncherApp } from './app'
import { installPackage, NOT_COME } from './install'
import { asShipped, isShipped, versionOf } from './record'

/** A new version that has been started so often without ever running gives way to the one before. */
const MOST_STARTS = 3
const OF_VERSION = new Set(['url', 'version', 'buildDate', 'digest', 'signature', 'dir', 'installed'])

/** Applies a newer record of the app. Its package follows, if it's another one than before. */
export function changeApp(app: LauncherApp, config: AppConfig): void {
  if (isOlder(app, config)) {
    console.warn(`An older version of ${app.name} isn't installed`)
    return
  }
  if (config.online || !config.url || isShipped(config)) {
    Object.assign(app.config, config)
    return
  }
  const version = versionOf(config)
  const isKnown = [app.config.installed && app.config, app.config.next].some(
    (known) => known && versionOf(known) === version,
  )
  const isHopeless = version === app.config.failed || version === app.refused
  Object.assign(app.config, withoutVersion(config))
  if (!isKnown && !isHopeless && !app.isInstalling) inBackground(prepareVersion(app, config))
}

/**
 * The signature of an old version stays good. Whoever has come between could bring it back with all its known faults.
 * Publishers who want to go back build the old sources anew.
 */
function isOlder({ config: present, launcher }: LauncherApp, config: AppConfig): boolean {
  if (launcher.configuration.allowsOlder || config.ide || isShipped(config)) return false
  const { buildDate = '' } = config
  return [present, present.next].some((known) => known && buildDate < (known.buildDate ?? ''))
}

/** What an interrupted launcher has left to do. */
export function finishInstallation(app: LauncherApp): void {
  const { online, installed, url } = app.config
  if (!online && !installed && url) inBackground(prepareVersion(app, app.config))
}

async function prepareVersion(app: LauncherApp, config: AppConfig): Promise<void> {
  const { apps, pages, configuration } = app.launcher
  app.isInstalling = true
  app.error = ''
  app.update()
  // Nobody can use the app meanwhile.
  const mustWait = app.name === configuration.rootApp?.name && !app.config.installed
  if (mustWait) pages.showWait('upgrading-app-HTML')
  try {
    const { dir: present, next, previous } = app.config
    const dir = await installPackage(config, [present, next?.dir, previous?.dir])
    app.config.next = { ...config, dir, installed: true }
    if (app.config.root) rememberRoot(app)
  } catch (error) {
    app.error = errorText(error)
    // A wrong package is only fetched again when the launcher has been started anew.
    if (!NOT_COME.has(app.error)) app.refused = versionOf(config)
    console.warn(`The new version of ${app.name} isn't installed: ${app.error}`)
  }
  app.isInstalling = false
  apps.save()
  if (!app.frame) takeOver(app)
  if (mustWait) {
    pages.hideWait()
    await app.start()
  }
  app.update()
}

/** Must be called while the app doesn't run. */
export function takeOver(app: LauncherApp): void {
  const { next, previous, starts: _starts, ...present } = app.config
  if (!next) return
  // The present version may never have run. Then the one before stays the way back.
  const proven = previous ?? (present.installed && present)
  app.config = { ...present, ...next, ...(proven && { previous: proven, starts: 0 }) }
  app.launcher.apps.save()
}

/** Counts the starts of a new version. After too many in vain the one before comes back. */
export function countStart(app: LauncherApp): void {
  const { previous, starts = 0 } = app.config
  if (!previous) return
  if (starts < MOST_STARTS) app.config.starts = starts + 1
  else app.config = { ...previous, failed: versionOf(app.config) }
  app.launcher.apps.save()
}

/** The app runs, so nobody needs the version before any more. */
export function keepVersion(app: LauncherApp): void {
  const { previous, starts: _starts, ...present } = app.config
  if (!previous) return
  app.config = present
  app.launcher.apps.save()
}

/** The installed files are gone. The launcher goes on with those that it came with, or installs the app again. */
export async function replaceLost(app: LauncherApp): Promise<void> {
  const { rootApp } = app.launcher.configuration
  const hasOwn = rootApp?.name === app.name && rootApp.installed && app.config.dir
  const { next: _next, previous: _previous, ...present } = app.config
  app.config = hasOwn ? asShipped(rootApp) : { ...present, installed: false, dir: undefined }
  app.launcher.apps.save()
  if (hasOwn) await app.start()
  else finishInstallation(app)
}

/** From now on the launcher starts the installed app in place of the one that it came with. */
function rememberRoot(app: LauncherApp): void {
  store('root', app.name)
  store('rootVersion', app.launcher.rootVersion)
}

/** What can change while the present version goes on. */
function withoutVersion(config: AppConfig): Partial<AppConfig> {
  return Object.fromEntries(Object.entries(config).filter(([name]) => !OF_VERSION.has(name)))
}
