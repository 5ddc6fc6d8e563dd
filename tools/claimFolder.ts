// Keeps the files of a running server. A build removes those of the build before, and whoever opened the app then would see
// an empty page.

import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { resolve } from 'node:path'

/** Fails while another process has the folder. This one has it from now on, until it ends. */
export async function claimFolder(folder: string): Promise<void> {
  // Only Linux knows names without a file, which are free again however their process has ended.
  if (process.platform !== 'linux') return
  const name = createHash('sha256').update(resolve(folder)).digest('hex')
  const claim = createServer().unref().listen(`\0town-delivery-${name}`)
  try {
    await once(claim, 'listening')
  } catch (error) {
    throw new Error(
      `another server runs from ${resolve(folder)}, and a build would take its files away. Use a folder of its own for this one.`,
      { cause: error },
    )
  }
}
