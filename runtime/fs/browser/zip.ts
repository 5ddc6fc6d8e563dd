// Zip archives in the page's memory. Few pages have any, so the library is loaded with the first one.

import type { AsyncZippable, Unzipped } from 'fflate'

/** Entries by name; a folder's name ends with "/" and has no content. */
export async function zipped(
  entries: readonly (readonly [name: string, content: Blob | null])[],
): Promise<Blob> {
  const files: AsyncZippable = {}
  for (const [name, content] of entries) {
    files[name] = content ? new Uint8Array(await content.arrayBuffer()) : new Uint8Array()
  }
  const { zip } = await import('fflate')
  const archive = await new Promise<Uint8Array>((resolve, reject) =>
    zip(files, (error, data) => (error ? reject(error) : resolve(data))),
  )
  return new Blob([archive.slice()])
}

/** The entries in the archive's order. */
export async function unzipped(archive: Blob): Promise<[name: string, content: Uint8Array<ArrayBuffer>][]> {
  const bytes = new Uint8Array(await archive.arrayBuffer())
  const { unzip } = await import('fflate')
  const files = await new Promise<Unzipped>((resolve, reject) =>
    unzip(bytes, (error, data) => (error ? reject(error) : resolve(data))),
  )
  return Object.entries(files).map(([name, content]) => [name, content.slice()])
}
