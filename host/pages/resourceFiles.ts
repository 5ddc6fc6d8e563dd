// Puts the app's resources into the folder of its files, which hosts behind one balancer share.

import { existsSync, readFileSync } from 'node:fs'
import { copyFile, mkdir, readdir, rename } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import { generateUID36 } from '../../common/ids'
import { COMPRESSED } from './publicFiles'

/**
 * Other hosts may copy the same files now, and people are reading them. Most files are there from the last start and stay as
 * they are, because nobody is served before this ends.
 */
export async function copyResources(from: string, to: string): Promise<void> {
  for (const entry of await readdir(from, { recursive: true, withFileTypes: true })) {
    // Compressed forms stay behind, because another host may put a newer file beside them.
    if (!entry.isFile() || COMPRESSED.test(entry.name)) continue
    const source = join(entry.parentPath, entry.name)
    const target = join(to, relative(from, source))
    if (!isCopy(source, target)) await replaceFile(source, target)
  }
}

/** Waiting for hundreds of small files takes several times as long as reading them. */
function isCopy(source: string, target: string): boolean {
  return existsSync(target) && readFileSync(source).equals(readFileSync(target))
}

/** Nobody ever finds half a file. */
export async function replaceFile(source: string, target: string): Promise<void> {
  const fresh = `${target}.${generateUID36()}`
  await mkdir(dirname(target), { recursive: true })
  await copyFile(source, fresh)
  await rename(fresh, target)
}
