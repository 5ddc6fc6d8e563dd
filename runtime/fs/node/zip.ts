// Zip archives on the server's disk, streamed: neither an archive nor its files are ever whole in memory.

import { Zip, ZipDeflate } from 'fflate'
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, open } from 'node:fs/promises'
import { dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { openPromise } from 'yauzl'
import type { Entry, ZipFile } from 'yauzl'

export interface ZipEntry {
  /** Name in the archive; a folder's ends with "/". */
  name: string
  path: string
}

/** Files that are compressed already. To compress them again takes long and gains nothing. */
const COMPRESSED = /\.(7z|avif|docx|gif|gz|heic|jpe?g|m4a|mov|mp[34]|pdf|png|web[mp]|xlsx|zip)$/i

export async function zipInto(archivePath: string, entries: readonly ZipEntry[]): Promise<void> {
  const archive = await open(archivePath, 'w')
  const chunks: Uint8Array[] = []
  const zip = new Zip((error, chunk) => {
    if (error) throw error
    chunks.push(chunk)
  })
  const flush = async (): Promise<void> => {
    for (const chunk of chunks.splice(0)) await archive.appendFile(chunk)
  }
  try {
    for (const { name, path } of entries) {
      // Whoever reads an archive while it arrives finds the end of deflated entries only: their sizes come after them.
      const entry = new ZipDeflate(name, { level: COMPRESSED.test(name) ? 0 : 6 })
      zip.add(entry)
      if (!name.endsWith('/')) {
        for await (const piece of createReadStream(path)) {
          entry.push(piece as Uint8Array)
          await flush()
        }
      }
      entry.push(new Uint8Array(), true)
      await flush()
    }
    zip.end()
    await flush()
  } finally {
    await archive.close()
  }
}

/** Unpacks the entries in their order. The first failure ends it, also one of `pathOf`. */
export async function unzipInto(archivePath: string, pathOf: (entryName: string) => string): Promise<void> {
  // `pathOf` checks the names, with the same rule in the page and on the server.
  const archive = await openPromise(archivePath, {
    lazyEntries: true,
    decodeStrings: true,
    strictFileNames: false,
  })
  try {
    for await (const entry of archive.eachEntry()) await unpack(archive, entry, pathOf(entry.fileName))
  } finally {
    archive.close()
  }
}

async function unpack(archive: ZipFile, entry: Entry, target: string): Promise<void> {
  if (entry.fileName.endsWith('/')) {
    await mkdir(target, { recursive: true })
    return
  }
  await mkdir(dirname(target), { recursive: true })
  await pipeline(await archive.openReadStreamPromise(entry), createWriteStream(target))
}
