// Texts and large files, piece by piece.

import { Buffer } from 'node:buffer'
import { generateUID36 } from '../../../common/ids'
import type { File } from '../file'

/** Bytes that are read at a time. */
export const PIECE = 256 * 1024

export function encodingOf(file: File): BufferEncoding {
  const encoding = file.encoding ?? 'utf-8'
  return Buffer.isEncoding(encoding) ? encoding : 'utf-8'
}

/** The text of the file. A byte-order mark is no part of it. */
export function textOf(file: File, bytes: Uint8Array): string {
  const text = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString(encodingOf(file))
  return text.startsWith('\uFEFF') ? text.slice(1) : text
}

/** The lines without their line breaks. The last one counts even without a break. */
export async function* lines(pieces: AsyncIterable<string>): AsyncGenerator<string> {
  let rest = ''
  for await (const piece of pieces) {
    const parts = (rest + piece).split('\n')
    rest = parts.pop() ?? ''
    for (const line of parts) yield line.endsWith('\r') ? line.slice(0, -1) : line
  }
  if (rest !== '') yield rest
}

/** Copies the file to another one, which may belong to another driver. That one changes only when the copy is complete. */
export async function putFile(file: File, target: File): Promise<void> {
  if (!target) throw new Error('Destination file cannot be null')
  const fresh = target.fs.file(`${target.path}.${generateUID36()}`, target.type)
  try {
    await copyPieces(file, fresh)
    await fresh.rename(target)
  } catch (error) {
    // The line to the other driver may be cut.
    await fresh.remove().catch(() => undefined)
    throw error
  }
}

async function copyPieces(file: File, fresh: File): Promise<void> {
  try {
    await file.open()
    await fresh.create()
    let piece = await file.read(PIECE, 0)
    while (piece) {
      await fresh.write(piece)
      piece = piece.length < PIECE ? null : await file.read(PIECE)
    }
  } finally {
    await file.close()
    await fresh.close()
  }
}
