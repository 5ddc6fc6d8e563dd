// Bundles the sources again after each change. A bundle with an error stays as it was.

import { context } from 'esbuild'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Address } from '../../host/addresses'
import { bundles, publicFolder, removeOldScripts, writePages } from '../build/build'
import type { BuildSettings } from '../build/build'
import { Libraries } from '../build/libraries'
import { writePageFiles } from '../build/pageFiles'
import { servedApp } from '../servedApp'
import { writeWidgetSheets } from '../styles/widgetSheets'

/** The sheets of the mobile widgets belong to no bundle. */
const KIT = /^client\/widgets\/.*\.scss$/

export interface Builds {
  /** Builds the page that browsers open. `saved`: what has changed since the last time; without it, everything. */
  page(saved?: readonly string[]): Promise<void>
  /** Gives whether the cloud has new code. */
  cloud(): Promise<boolean>
  /** Few people look at the other pages, so they are built when somebody asks for one. */
  otherPages: Address
}

export async function openBuilds(settings: BuildSettings): Promise<Builds> {
  const folder = publicFolder(settings)
  const { page, whole, cloud, workers } = await bundles(settings)
  const served = await servedApp(settings.app)
  const libraries = new Libraries(page)
  const [forBrowsers, forOthers, forWorkers, forCloud] = await Promise.all([
    context({
      ...whole,
      plugins: [libraries.plugin, ...whole.plugins!],
      metafile: true,
      logLevel: 'silent',
    }),
    context({ ...page, logLevel: 'silent' }),
    context({ ...workers, logLevel: 'silent' }),
    context({ ...cloud, write: false, logLevel: 'silent' }),
  ])
  /** Of each file of the cloud. */
  const hashes = new Map<string, string>()
  let others: Promise<unknown> | undefined

  return {
    async page(saved) {
      await others
      others = undefined
      const [{ metafile }] = await Promise.all([
        forBrowsers.rebuild(),
        forWorkers.rebuild(),
        writePageFiles(folder),
        (!saved || saved.some((file) => KIT.test(file))) && writeWidgetSheets(folder),
      ])
      await Promise.all([served.writeFirstPages?.(folder), libraries.build(saved)])
      await removeOldScripts(folder, [metafile])
    },
    async cloud() {
      const { outputFiles } = await forCloud.rebuild()
      const changed = outputFiles.filter(({ path, hash }) => hashes.get(path) !== hash)
      for (const { path, hash, contents } of changed) {
        await mkdir(dirname(path), { recursive: true })
        await writeFile(path, contents)
        hashes.set(path, hash)
      }
      return changed.length > 0
    },
    otherPages: {
      path: '/client/*',
      async answer({ pathname }) {
        // Errors have been reported when the other page was built.
        if (pathname.endsWith('.html'))
          await (others ??= Promise.allSettled([forOthers.rebuild(), writePages(settings)]))
        return false
      },
    },
  }
}
