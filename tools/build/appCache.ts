// Writes what browsers need to keep the app: the worker with its list of files, and the description for home screens.

import { createHash } from 'node:crypto'
import { copyFile, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { ServedApp } from '../servedApp'

const ICON_FILE = 'app-icon.png'
const ICON = `resources/${ICON_FILE}`
/** The host answers this one, and the worker keeps the answer. */
const CONFIGURATION = 'configuration.json'

const manifestOf = ({ name, shortName, language, colour }: ServedApp): object => ({
  id: '/',
  start_url: '/',
  scope: '/',
  name,
  short_name: shortName,
  lang: language,
  display: 'standalone',
  background_color: colour,
  theme_color: colour,
  icons: ['any', 'maskable'].map((purpose) => ({
    src: ICON,
    sizes: '512x512',
    type: 'image/png',
    purpose,
  })),
})

/** The page itself and all that it loads at its start, with the screens that follow. Paths in the public folder. */
function filesOf(page: string, others: readonly string[]): string[] {
  const lists = Array.from(page.matchAll(/ data-(?:app|parts|others|kept)="([^"]*)"/g), ([, list = '']) =>
    list.split(' '),
  )
  const links = Array.from(page.matchAll(/<link rel="preload"[^>]* href="([^"]+)"/g), ([, href = '']) => href)
  const sheets = ['ionic/md.css', 'ionic/ios.css', 'palette.css']
  const files = [...lists.flat(), ...links, ...sheets, ...others].filter(
    (path) => path && path !== CONFIGURATION,
  )
  return ['index.html', ICON, ...new Set(files.map((path) => join('client', path)))]
}

/**
 * Must be called when all files of the page have been written, and the worker's script as `client/cache/worker.js`. Gives the
 * list of files.
 */
export async function writeAppCache(publicFolder: string, served: ServedApp): Promise<readonly string[]> {
  const files = filesOf(await readFile(join(publicFolder, 'index.html'), 'utf8'), served.kept)
  const built = join(publicFolder, 'client/cache/worker.js')
  await copyFile(join(served.icons.folder, ICON_FILE), join(publicFolder, ICON))
  const hash = createHash('sha256')
  for (const file of files) hash.update(file).update(await readFile(join(publicFolder, file)))
  const version = hash.digest('hex').slice(0, 12)
  const lists = { cacheName: `app ${version}`, precachingItems: files }
  const constants = Object.entries(lists).map(([name, value]) => `const ${name}=${JSON.stringify(value)};`)
  const script = (await readFile(built, 'utf8')).replace(/\n\/\/# sourceMappingURL.*/, '')
  await Promise.all([
    writeFile(join(publicFolder, 'serviceWorker.js'), constants.join('') + script),
    writeFile(join(publicFolder, 'app.webmanifest'), JSON.stringify(manifestOf(served))),
    rm(built),
  ])
  return files
}
