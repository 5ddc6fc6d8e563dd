// Writes files into a folder that a server may be serving. Nobody gets half a file.

import { build } from 'esbuild'
import type { BuildOptions, Metafile } from 'esbuild'
import { mkdir, rename, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'

export async function placeFile(path: string, content: string | Uint8Array): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(`${path}.new`, content)
  await rename(`${path}.new`, path)
}

export async function buildInPlace(bundle: BuildOptions): Promise<Metafile> {
  const { outputFiles, metafile } = await build({ ...bundle, metafile: true, write: false })
  for (const { path, contents } of outputFiles) await placeFile(path, contents)
  return metafile
}
