// All that the files named `*.cloud.ts` in this folder export. Tests and tools find them on the disk; for the product, the
// build writes their imports in place of this module.

import { readdir } from 'node:fs/promises'

const folder = new URL('.', import.meta.url)
const files = (await readdir(folder, { recursive: true })).filter((file) => file.endsWith('.cloud.ts'))

export const cloudFiles: readonly object[] = await Promise.all(
  files.map((file): Promise<object> => import(new URL(file, folder).href)),
)
