// Bundles everything that runs into dist/: the pages with the renderer, the application side of the phone's page,
// and the cloud's processes. `--development` adds the pages of development.

import type { BuildOptions, Metafile } from 'esbuild'
import { build } from 'esbuild'
import { readdir, rm } from 'node:fs/promises'
import { basename, join, relative, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { ANSWERS_FILE } from '../../host/answers'
import { COMPRESSED } from '../../host/pages/publicFiles'
import { writeAppCache } from './appCache'
import { buildConnector } from './buildConnector'
import { packApp, publisherKey } from '../phone/appPackage'
import { createBuildRecord } from './buildRecord'
import { claimFolder } from '../claimFolder'
import { cloudFiles, noCloudFiles } from './cloudFiles'
import { compressFolder } from './compress'
import { buildInPlace, placeFile } from './inPlace'
import { LIBRARIES } from './libraries'
import type { Libraries } from './libraries'
import { buildLauncher } from '../phone/launcher'
import type { LauncherSettings } from '../phone/launcher'
import { writePageFiles } from './pageFiles'
import { pageTemplate, updatingPage } from './pageTemplate'
import { buildFolder, dataFolder, DEFAULT_APP, servedApp } from '../servedApp'
import { sheets } from '../styles/sheets'
import { timeZones } from './timeZones'
import { WHOLE_SCRIPT, wholePage } from './wholePage'
import { writeWidgetSheets } from '../styles/widgetSheets'

/** The scripts of the pages, by their path in dist/public/. Each page is written beside its script. */
const PAGES = {
  'client/offlineLocal': 'client/page/offlineLocal.ts',
  'client/index': 'client/page/index.ts',
}

const DEVELOPMENT_PAGES = {
  'client/development': 'client/page/development.ts',
  'client/gallery': 'client/page/gallery.ts',
}

const DEVELOPMENT_SCRIPTS = {
  'server/gallery': 'test/gallery/app.ts',
}

/**
 * The application side's scripts in the order in which the phone's page loads them. A script with a base class comes
 * before those that derive from it.
 */
const classScripts = (app: string): Record<string, string> => ({
  'server/phone': 'runtime/entry/phone.ts',
  'server/app': `${app}/app.ts`,
})

/** The page for native shells loads this one, too. */
const SHELL_SCRIPTS = { 'server/inShell': 'runtime/entry/inShell.ts' }

/** The cloud's processes, by their path in dist/cloud/. */
const processes = (app: string): Record<string, string> => ({
  host: 'host/main.ts',
  app: 'runtime/entry/cloud.ts',
  // The app's classes. The application's process loads them from its own folder.
  classes: `${app}/cloud.ts`,
})

/** Scripts that run outside the pages, even while no page is open. */
const WORKERS = {
  'client/notifications/worker': 'client/notifications/worker.ts',
  'client/cache/worker': 'client/cache/worker.ts',
}

export const CHUNKS = 'client/chunks'

/** Many iPhones get no newer system than that of Safari 16.0. */
const OLDEST_BROWSERS = ['es2022', 'safari16.0']

export interface BuildSettings {
  /** The folder for everything that is built. */
  folder?: string
  /** The app's folder. `app.ts` in it is for phones, and `cloud.ts` for the cloud. */
  app?: string
  /** Also builds the pages that run code of a development server. */
  development?: boolean
  /** Keeps names and lines, for people who step through the scripts. */
  readable?: boolean
  /** Elements know the line that draws them, for the development page. */
  keepsPlaces?: boolean
  /** Every page runs this script first. */
  pageScript?: string
  /** Also writes compressed forms of the files that browsers load. That takes longer than all the rest. */
  compressed?: boolean
  /**
   * Origins, parted by blanks, of pages that may show the app in a frame as its native shell. The app's own origin
   * always may.
   */
  shellOrigins?: string
  /** Also builds the launcher for phones, and the app's package for it. An app that says nothing of one has none. */
  launcher?: LauncherSettings
}

/** One after the other, because a small server hasn't the memory for all at once. */
export async function buildAll(settings: BuildSettings = {}): Promise<void> {
  const folder = publicFolder(settings)
  await rm(sourcesFile(settings), { force: true })
  await rm(join(folder, LIBRARIES), { recursive: true, force: true })
  const { metafile } = await buildApp(settings)
  await removeOldScripts(folder, [metafile, await buildOthers(settings)])
  if (settings.compressed) await compressFolder(folder)
}

export interface BuiltApp {
  /** Of the page's scripts. */
  metafile: Metafile
  /** All that a first visit loads, relative to the public folder. */
  files: readonly string[]
}

/** The page that browsers open, and the cloud. `libraries`: what is built later. */
export async function buildApp(settings: BuildSettings, libraries?: Libraries): Promise<BuiltApp> {
  const { whole, cloud, workers } = await bundles(settings)
  const served = await servedApp(settings.app)
  const folder = publicFolder(settings)
  const page = { ...whole, plugins: [...(libraries ? [libraries.plugin] : []), ...whole.plugins!] }
  const buildPage = async (): Promise<Metafile> => (await build(page)).metafile!
  let metafile = await buildPage()
  if (libraries?.bringAlong(metafile)) metafile = await buildPage()
  await build(cloud)
  await placeFile(join(settings.folder ?? 'dist', ANSWERS_FILE), JSON.stringify(served.answers))
  await build(workers)
  await writePageFiles(folder)
  await served.writeFiles?.(folder)
  await writeWidgetSheets(folder)
  await served.writeFirstPages?.(folder)
  return { metafile, files: await writeAppCache(folder, served) }
}

/** The pages of launchers and of sessions that run on the cloud, and the launcher. */
export async function buildOthers(settings: BuildSettings): Promise<Metafile> {
  const folder = publicFolder(settings)
  const metafile = await buildInPlace((await bundles(settings)).page)
  await writePages(settings)
  const { app = DEFAULT_APP, launcher } = settings
  if (launcher && (await servedApp(app)).launcher)
    await buildLauncher(folder, { ...launcher, app }, await packApp(folder, metafile))
  return metafile
}

/** Pages of an earlier build lack what has been removed with it. */
export async function removeOthers(folder: string): Promise<void> {
  const files = await readdir(join(folder, 'client')).catch(() => [])
  const pages = files.map((file) => `client/${file}`).filter((path) => path.replace(/\..*/, '') in PAGES)
  for (const path of ['server', 'shell', LIBRARIES, ...pages])
    await rm(join(folder, path), { recursive: true, force: true })
}

/** Says what the whole folder was built from. Each build removes it first, in case somebody ends it. */
export function sourcesFile({ folder = 'dist' }: BuildSettings): string {
  return join(folder, 'sources')
}

export function publicFolder({ folder = 'dist' }: BuildSettings): string {
  return join(folder, 'public')
}

export async function bundles(
  settings: BuildSettings,
): Promise<Record<'page' | 'whole' | 'cloud' | 'workers', BuildOptions>> {
  const {
    folder = 'dist',
    app = DEFAULT_APP,
    development = false,
    readable = false,
    keepsPlaces = false,
    shellOrigins = '',
  } = settings
  const served = await servedApp(app)
  const shared: BuildOptions = {
    bundle: true,
    format: 'esm',
    target: 'es2022',
    splitting: true,
    sourcemap: true,
    minifySyntax: !readable,
    minifyWhitespace: !readable,
    logLevel: 'warning',
    plugins: [sheets],
    define: { BUILD_RECORD: JSON.stringify(createBuildRecord(app, served)) },
  }
  const page: BuildOptions = {
    ...shared,
    target: OLDEST_BROWSERS,
    // The names are short. Whoever reads a stack in the trace needs the source maps.
    minifyIdentifiers: !readable,
    // One run builds all scripts of the pages. Code that two of them need goes into a chunk, which both import under
    // the same address. If an address had the app's version in one script and not in the other, the browser would load
    // the chunk twice, and each class in it would exist twice.
    entryPoints: [
      ...entries(pagesOf(settings)),
      ...entries({ ...classScripts(app), ...SHELL_SCRIPTS }),
      ...entries(development ? DEVELOPMENT_SCRIPTS : {}),
    ],
    outdir: publicFolder(settings),
    chunkNames: `${CHUNKS}/[name]-[hash]`,
    assetNames: 'client/assets/[name]-[hash]',
    platform: 'browser',
    plugins: [noCloudFiles, sheets, timeZones(served.timeZone)],
    loader: { '.svg': 'file', '.wasm': 'file', '.woff': 'file', '.woff2': 'file' },
    define: {
      ...shared.define,
      KEEPS_PLACES: String(keepsPlaces),
      HAS_FIRST_LOOK: String(served.writeFirstPages !== undefined),
      CLASSES_TO_LOAD: JSON.stringify(
        Object.keys({ ...classScripts(app), ...SHELL_SCRIPTS }).map((path) => `../${path}.js`),
      ),
      SHELL_ORIGINS: JSON.stringify(shellOrigins.split(/\s+/).filter((origin) => origin !== '')),
    },
  }
  const whole: BuildOptions = {
    ...page,
    entryPoints: [{ in: WHOLE_SCRIPT, out: 'client/chunks/whole' }],
    entryNames: '[dir]/[name]-[hash]',
    metafile: true,
    plugins: [
      ...page.plugins!,
      wholePage({
        publicFolder: publicFolder(settings),
        template: () => pageTemplate(served, settings.pageScript),
        scripts: Object.values(classScripts(app)),
        reads: ['configuration.json'],
        fonts: served.fonts,
        otherScreens: `${app}/screens/laterScreens.ts`,
        isKept: !readable,
        hasFirstLook: served.writeFirstPages !== undefined,
      }),
    ],
  }
  const cloud: BuildOptions = {
    ...shared,
    entryPoints: entries(processes(app)),
    outdir: join(folder, 'cloud'),
    plugins: [sheets, cloudFiles],
    platform: 'node',
    packages: 'external',
  }
  // The workers share no code with the pages and have no imports.
  const workers: BuildOptions = {
    ...shared,
    target: OLDEST_BROWSERS,
    splitting: false,
    define: {},
    entryPoints: entries(WORKERS),
    outdir: publicFolder(settings),
    platform: 'browser',
    plugins: [noCloudFiles],
  }
  return { page, whole, cloud, workers }
}

function pagesOf({ development }: BuildSettings): Record<string, string> {
  return { ...PAGES, ...(development ? DEVELOPMENT_PAGES : {}) }
}

export async function writePages(settings: BuildSettings): Promise<void> {
  const served = await servedApp(settings.app)
  const template = await pageTemplate(served, settings.pageScript)
  for (const path of Object.keys(pagesOf(settings))) {
    const file = join(publicFolder(settings), `${path}.html`)
    await placeFile(file, template.replaceAll('PAGE', basename(path)))
  }
  await placeFile(join(publicFolder(settings), 'client/updating.html'), await updatingPage(served))
}

function entries(table: Record<string, string>): { in: string; out: string }[] {
  return Object.entries(table).map(([out, path]) => ({ in: path, out }))
}

/** The names of chunks contain a hash. Without this, chunks of earlier builds would pile up. */
export async function removeOldScripts(folder: string, built: readonly Metafile[]): Promise<void> {
  const chunks = join(folder, CHUNKS)
  const current = new Set(
    built.flatMap(({ outputs }) => Object.keys(outputs)).map((path) => relative(chunks, resolve(path))),
  )
  const files = await readdir(chunks).catch(() => [])
  await Promise.all(
    files.filter((file) => !current.has(file.replace(COMPRESSED, ''))).map((file) => rm(join(chunks, file))),
  )
}

/** By itself the bundler takes half as much again and is a little faster. Must be called before its first work. */
export function saveMemory(): void {
  process.env.GOMEMLIMIT ??= '500MiB'
}

/** All that `npm run build` makes of an app. Gives the folder. */
export async function buildProduct(app = DEFAULT_APP, development = false): Promise<string> {
  const folder = buildFolder(app)
  await claimFolder(folder)
  saveMemory()
  await buildAll({
    app,
    folder,
    development,
    shellOrigins: process.env.SHELL_ORIGINS,
    launcher: {
      id: process.env.LAUNCHER_ID ?? '',
      key: await publisherKey(process.env.DATA_DIR || dataFolder(app)),
    },
    compressed: true,
  })
  await buildConnector(join(folder, 'connector.mjs'), app)
  return folder
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  const [app] = process.argv.slice(2).filter((word) => !word.startsWith('-'))
  await buildProduct(app, process.argv.includes('--development'))
}
