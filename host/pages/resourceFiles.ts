// Puts the app's resources into the folder of its files, which hosts behind one balancer share.

import { copyFile, mkdir, readdir, rename } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import { generateUID36 } from '../../common/ids'
import { COMPRESSED } from './publicFiles'

/** Other hosts may copy the same files now, and people are reading them. */
export async function copyResources(from: string, to: string): Promise<void> {
  for (const entry of await readdir(from, { recursive: true, withFileTypes: true })) {
    // Compressed forms stay behind, because another host may put a newer file beside them.
    if (!entry.isFile() || COMPRESSED.test(entry.name)) continue
    const source = join(entry.parentPath, entry.name)
    await replaceFile(source, join(to, relative(from, source)))
  }
}

/** Nobody ever finds half a file. */
export async function replaceFile(source: string, target: string): Promise<void> {
  const fresh = `${target}.${generateUID36()}`
  await mkdir(dirname(target), { recursive: true })
  await copyFile(source, fresh)
  await rename(fresh, target)
}
