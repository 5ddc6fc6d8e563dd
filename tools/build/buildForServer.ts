// Builds what `npm start` serves, in a process of its own.

import { createHash } from 'node:crypto'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { HostSettings } from '../../host/settings'
import {
  buildAll,
  buildApp,
  buildOthers,
  bundles,
  publicFolder,
  removeOldScripts,
  removeOthers,
  saveMemory,
  sourcesFile,
} from './build'
import type { BuildSettings } from './build'
import { buildFolder, servedApp } from '../servedApp'
import { createBuildRecord } from './buildRecord'
import { compressFiles } from './compress'
import { addEarlierScripts, keepScripts } from './earlierScripts'
import { Libraries } from './libraries'
import { publisherKey } from '../phone/appPackage'

export interface Wanted extends Pick<HostSettings, 'shellOrigins' | 'launcherId' | 'dataFolder'> {
  /** The app's folder. */
  readonly app: string
}

/** Names the libraries for the process that builds them. */
const FOUND = 'libraries.json'

type ServedSettings = BuildSettings & Required<Pick<BuildSettings, 'app' | 'folder'>>
type Builder = (settings: ServedSettings, dataFolder: string) => Promise<unknown>

const PARTS = {
  /** Builds nothing when nothing has changed. So a town is back within seconds after a power cut, or with new settings. */
  async all(settings, dataFolder) {
    const folder = publicFolder(settings)
    const file = sourcesFile(settings)
    const sources = createHash('sha256')
      .update(JSON.stringify([createBuildRecord(settings.app, await servedApp(settings.app)), settings]))
      .digest('hex')
    if ((await readFile(file, 'utf8').catch(() => '')) !== sources) {
      await buildAll({ ...settings, compressed: true })
      await forOpenPages(keepScripts(folder, dataFolder))
      await writeFile(file, sources)
    }
    await forOpenPages(addEarlierScripts(folder, dataFolder))
  },

  /** Enough for whoever tries the app. */
  async app(settings, dataFolder) {
    const folder = publicFolder(settings)
    await rm(sourcesFile(settings), { force: true })
    await removeOthers(folder)
    const libraries = new Libraries((await bundles(settings)).page)
    const { metafile, files } = await buildApp(settings, libraries)
    await removeOldScripts(folder, [metafile])
    await compressFiles(files.map((file) => join(folder, file)))
    await forOpenPages(keepScripts(folder, dataFolder))
    await forOpenPages(addEarlierScripts(folder, dataFolder))
    await writeFile(join(settings.folder, FOUND), JSON.stringify([...libraries.found]))
  },

  async libraries(settings) {
    const found = JSON.parse(await readFile(join(settings.folder, FOUND), 'utf8')) as [string, string][]
    await new Libraries((await bundles(settings)).page, new Map(found)).build()
  },

  others: buildOthers,
} satisfies Record<string, Builder>
export type Part = keyof typeof PARTS

/** No town stays closed for them: its disk may be full, or another host takes old scripts away at this moment. */
async function forOpenPages(work: Promise<void>): Promise<void> {
  await work.catch((error: unknown) =>
    console.warn(`Pages that are open may have to be loaded again: ${String(error)}`),
  )
}

// Nobody waits for it any more.
process.once('disconnect', () => process.exit(1))
saveMemory()
const [part, wanted] = process.argv.slice(2) as [Part, string]
const { app, shellOrigins, launcherId, dataFolder } = JSON.parse(wanted) as Wanted
const launcher = { id: launcherId, key: await publisherKey(dataFolder) }
await PARTS[part]({ app, folder: buildFolder(app), shellOrigins, launcher }, dataFolder)
process.exit()
