// Whoever has a page open while the version changes goes on with the old one, which still loads some of its scripts: the
// words of his language, or the map. So the new version has them, too. They are kept with the data, which all versions share.

import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { replaceFile } from '../../host/pages/resourceFiles'
import { CHUNKS } from './build'

const KEPT = 'scripts'
/** Such a file never changes. Its source map stays behind. */
const HASHED = /-[A-Z0-9]{8}\.\w+$/
/** Bytes. What was built last stays. */
const MOST = 64 * 1024 * 1024

/** Must be called while the public folder has no scripts but its own. */
export async function keepScripts(publicFolder: string, dataFolder: string): Promise<void> {
  const [own, kept] = [join(publicFolder, CHUNKS), join(dataFolder, KEPT)]
  for (const name of await scriptsIn(own)) await replaceFile(join(own, name), join(kept, name))
  const files = (await scriptsIn(kept)).map(async (name) => {
    const path = join(kept, name)
    const { size, mtimeMs } = await stat(path)
    return { path, size, mtimeMs }
  })
  let bytes = 0
  for (const { path, size } of (await Promise.all(files)).sort((a, b) => b.mtimeMs - a.mtimeMs)) {
    bytes += size
    if (bytes > MOST) await rm(path, { force: true })
  }
}

export async function addEarlierScripts(publicFolder: string, dataFolder: string): Promise<void> {
  const [own, kept] = [join(publicFolder, CHUNKS), join(dataFolder, KEPT)]
  const known = new Set(await scriptsIn(own))
  for (const name of await scriptsIn(kept))
    if (!known.has(name)) await replaceFile(join(kept, name), join(own, name))
}

async function scriptsIn(folder: string): Promise<string[]> {
  return (await readdir(folder).catch(() => [])).filter((name) => HASHED.test(name))
}
