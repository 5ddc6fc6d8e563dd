// Builds the launcher: the page that opens first on a phone and starts the app in a frame.

import { build } from 'esbuild'
import type { BuildOptions } from 'esbuild'
import { copyFile, mkdir, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { LAUNCHER } from '../app/launcher'
import type { LauncherConfiguration } from '../common/launcher'
import { TEXTS } from '../shell/launcher/texts'
import { createBuildRecord } from './buildRecord'

export interface LauncherSettings {
  launcherId: string
}

/**
 * Keys are places in the built folder, values the sources. The sources are relative to the working
 * directory, like the entry points below, so the build has to run from the project's root.
 */
const PAGES = { 'index.html': 'shell/launcher/page.html', 'apps/frame.html': 'shell/apps/frame.html' }

/** `folder`: the one with the pages of the app. */
export async function buildLauncher(publicFolder: string, settings: LauncherSettings): Promise<void> {
  const folder = join(publicFolder, 'shell')
  // Chunk names contain a hash of their content, so a changed chunk gets a new name. Without
  // emptying the folder, the old ones would pile up beside it.
  await rm(folder, { recursive: true, force: true })
  // copyFile and writeFile don't create folders, so both levels must exist before the parallel
  // steps start.
  await mkdir(join(folder, 'apps'), { recursive: true })
  const shared: BuildOptions = {
    bundle: true,
    format: 'esm',
    // The oldest phones that its platform still runs on.
    target: ['es2022', 'safari16.0'],
    minify: true,
    sourcemap: true,
    logLevel: 'warning',
    outdir: folder,
  }
  // These steps write different files and need nothing from each other. The script in files.ts
  // gets a build of its own, because splitting needs ES modules, while its format must override
  // the shared one.
  await Promise.all([
    build({
      ...shared,
      splitting: true,
      chunkNames: 'chunks/[name]-[hash]',
      entryPoints: [
        { in: 'shell/launcher/main.ts', out: 'launcher' },
        { in: 'shell/launcher/launcher.css', out: 'launcher' },
      ],
    }),
    build({ ...shared, format: 'iife', entryPoints: ['shell/browser/files.ts'] }),
    ...Object.entries(PAGES).map(([path, page]) => copyFile(page, join(folder, path))),
    writeFile(join(folder, 'configuration.json'), JSON.stringify(configurationOf(settings), null, 2)),
  ])
}

/**
 * Unset values are null rather than undefined, because JSON.stringify would drop the undefined
 * ones. The plugin list becomes an object with empty options: ['a', 'b'] gives { a: {}, b: {} }.
 * In rootApp, the fields after the spread win over those of LAUNCHER.app.
 */
function configurationOf({ launcherId }: LauncherSettings): LauncherConfiguration {
  const { buildName, date, name } = createBuildRecord()
  return {
    launcherID: launcherId,
    launcherName: LAUNCHER.name,
    developerMode: false,
    debugMode: false,
    eacLogin: false,
    eacSignup: false,
    eacLogout: false,
    primaryButton: 'btn-connect',
    appFilter: false,
    loginAfterSignup: false,
    logoutOffline: false,
    eacSignupCmd: null,
    eacLoginCmd: null,
    eacRecoverCmd: null,
    eacTermsCmd: null,
    eacInstallCmd: null,
    theme: {
      HideKeyboardFormAccessoryBar: false,
      StatusBarBackgroundColor: null,
      accentColor: null,
      activeColor: null,
    },
    plugins: Object.fromEntries(LAUNCHER.plugins.map((plugin) => [plugin, {}])),
    strings: TEXTS,
    launcherVersion: LAUNCHER.version,
    launcherParamsURL: '../client/configuration.json',
    rootApp: { ...LAUNCHER.app, name, version: buildName, buildDate: date, root: true, installed: true },
    rootFolder: '../',
    publishers: [],
  }
}
