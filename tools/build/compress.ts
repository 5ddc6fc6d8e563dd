// Compresses the files that browsers load, once for each build. The host then sends the smaller file.

import { readdir, readFile, stat, writeFile } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { extname, join } from 'node:path'
import { promisify } from 'node:util'
import { brotliCompress, brotliDecompress, gunzip, gzip } from 'node:zlib'

/** Pictures and fonts are compressed already. */
const KINDS = new Set(['.css', '.html', '.js', '.json', '.svg', '.wasm'])
const LEAST_SIZE = 1000

interface Form {
  compress: (content: Buffer) => Promise<Buffer>
  expand: (compressed: Buffer) => Promise<Buffer>
}

const FORMS: Readonly<Record<string, Form>> = {
  '.br': { compress: promisify(brotliCompress), expand: promisify(brotliDecompress) },
  '.gz': { compress: promisify(gzip), expand: promisify(gunzip) },
}

export async function compressFolder(folder: string): Promise<void> {
  const files = await readdir(folder, { recursive: true, withFileTypes: true })
  await compressFiles(files.filter((file) => file.isFile()).map((file) => join(file.parentPath, file.name)))
}

export async function compressFiles(paths: readonly string[]): Promise<void> {
  const waiting = paths.filter((path) => KINDS.has(extname(path))).values()
  const compressNext = async (): Promise<void> => {
    for (const path of waiting) await compressFile(path)
  }
  // More at a time would only take more memory.
  await Promise.all(Array.from({ length: availableParallelism() }, compressNext))
}

async function compressFile(path: string): Promise<void> {
  const { size, mtimeMs } = await stat(path)
  if (size < LEAST_SIZE) return
  for (const [ending, form] of Object.entries(FORMS)) {
    const made = await stat(path + ending).catch(() => null)
    if (made && made.mtimeMs >= mtimeMs) continue
    const content = await readFile(path)
    const earlier = made && (await earlierForm(path + ending, content, form))
    await writeFile(path + ending, earlier ?? (await form.compress(content)))
  }
}

/**
 * A build writes all files anew, and most are as they were. To see that takes far less time than to compress them again. The
 * host sends no form that is older than its file, so the caller writes the same one once more.
 */
async function earlierForm(path: string, content: Buffer, { expand }: Form): Promise<Buffer | null> {
  const compressed = await readFile(path)
  // An interrupted build may have left a part of it.
  const expanded = await expand(compressed).catch(() => null)
  return expanded?.equals(content) ? compressed : null
}
