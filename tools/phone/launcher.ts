// Builds the launcher: the page that opens first on a phone and starts the app in a frame.

import { build } from 'esbuild'
import type { BuildOptions } from 'esbuild'
import { existsSync, renameSync } from 'node:fs'
import { copyFile, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { AppConfig, LauncherConfiguration } from '../../common/launcher'
import { scriptHash } from '../../host/pages/pagePolicy'
import { TEXTS } from '../../shell/launcher/texts'
import { publicKeyOf, signRecord } from './appPackage'
import type { AppPackage } from './appPackage'
import { servedApp } from '../servedApp'
import type { Launcher, ServedApp } from '../servedApp'
import { createBuildRecord } from '../build/buildRecord'
import { bundled } from '../build/wholePage'

export interface LauncherSettings {
  /** Of the tenant whose app it starts. */
  id: string
  /** The private key of the app's publisher, as PEM. */
  key: string
}

const PAGE = 'shell/launcher/page.html'
/** Without the one an app never starts, and without the other it has no files. */
const NEEDED = ['Lscookies', 'Shelldriverhandler']

/** Relative to the launcher's page, or for phones to their server: see `tools/phone/phoneProjects.ts`. */
const DOCUMENTS = {
  launcherUpdateURL: 'updates.json',
  launcherParamsURL: '../client/configuration.json',
}

/** `publicFolder`: the one with the pages of the app. The launcher lies in `shell/`, with the package beside it. */
export async function buildLauncher(
  publicFolder: string,
  { app: appFolder, id, key }: LauncherSettings & { app: string },
  { content, digest }: AppPackage,
): Promise<void> {
  const served = join(publicFolder, 'shell')
  // A server may be serving the one before. It never sees half a launcher.
  const [folder, former] = [`${served}.new`, `${served}.old`]
  const own = await servedApp(appFolder)
  const { launcher } = own
  if (!launcher) throw new Error(`${appFolder}/served.ts says nothing of a launcher`)
  const { buildName, date, name } = createBuildRecord(appFolder, own)
  const file = `${name}-${digest.slice(0, 8)}.zip`
  const app = { ...launcher.app, name, url: file, version: buildName, buildDate: date, root: true, digest }
  for (const left of [folder, former]) await rm(left, { recursive: true, force: true })
  await mkdir(join(folder, 'apps'), { recursive: true })
  const shared: BuildOptions = {
    bundle: true,
    format: 'esm',
    // The oldest phones that its platform still runs on.
    target: ['es2022', 'safari16.0'],
    minify: true,
    loader: { '.wasm': 'file' },
    sourcemap: true,
    logLevel: 'warning',
    outdir: folder,
  }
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
    writePage(join(folder, 'index.html'), own),
    copyFile('shell/apps/frame.html', join(folder, 'apps/frame.html')),
    writeFile(join(folder, file), content),
    writeFile(join(folder, DOCUMENTS.launcherUpdateURL), JSON.stringify([signRecord(app, key)])),
    writeFile(
      join(folder, 'configuration.json'),
      JSON.stringify(configurationOf(launcher, id, app, [publicKeyOf(key)]), null, 2),
    ),
  ])
  // Nothing comes between these.
  if (existsSync(served)) renameSync(served, former)
  renameSync(folder, served)
  await rm(former, { recursive: true, force: true })
}

/** The page runs no inline script but the one that starts the launcher. */
async function writePage(path: string, { colour }: ServedApp): Promise<void> {
  const [page, script] = await Promise.all([readFile(PAGE, 'utf8'), bundled('shell/launcher/start.ts')])
  const whole = page
    .replace('COLOUR', colour)
    .replace("script-src 'self'", (rule) => `${rule} ${scriptHash(script)}`)
    .replace('  </body>', () => `    <script>${script}</script>\n  </body>`)
  await writeFile(path, whole)
}

function configurationOf(
  launcher: Launcher,
  launcherID: string,
  app: AppConfig,
  publishers: readonly string[],
): LauncherConfiguration {
  return {
    launcherID,
    launcherName: launcher.name,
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
    plugins: Object.fromEntries([...launcher.plugins, ...NEEDED].map((plugin) => [plugin, {}])),
    strings: TEXTS,
    launcherVersion: launcher.version,
    ...DOCUMENTS,
    rootApp: { ...app, installed: true },
    rootFolder: '../',
    publishers,
    allowsOlder: launcher.allowsOlder,
  }
}
