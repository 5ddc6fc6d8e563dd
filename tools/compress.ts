// Compresses the files that browsers load, once for each build. The host then sends the smaller file.

import { readdir, readFile, stat, writeFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, gzip } from 'node:zlib'

/** Pictures and fonts are compressed already. */
const KINDS = new Set(['.css', '.html', '.js', '.json', '.svg', '.wasm'])
const LEAST_SIZE = 1000

const FORMS = { '.br': promisify<Buffer, Buffer>(brotliCompress), '.gz': promisify<Buffer, Buffer>(gzip) }

export async function compressFiles(folder: string): Promise<void> {
  const files = await readdir(folder, { recursive: true, withFileTypes: true })
  const paths = files
    .filter((file) => file.isFile() && KINDS.has(extname(file.name)))
    .map((file) => join(file.parentPath, file.name))
  await Promise.all(paths.map(compressFile))
}

async function compressFile(path: string): Promise<void> {
  const { size, mtimeMs } = await stat(path)
  if (size < LEAST_SIZE) return
  for (const [ending, compress] of Object.entries(FORMS)) {
    const made = await stat(path + ending).catch(() => null)
    if (!made || made.mtimeMs < mtimeMs) await writeFile(path + ending, await compress(await readFile(path)))
  }
}
