// Texts and large files, piece by piece.

import { Buffer } from 'node:buffer'
import { generateUID36 } from '../../../common/ids'
import type { File } from '../file'

/** Bytes that are read at a time. */
export const PIECE = 256 * 1024

/** Spreadsheets in Windows write these signs as the bytes from 128 on. */
const OF_WINDOWS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

export function encodingOf({ encoding }: File): BufferEncoding {
  if (isOfWindows(encoding)) return 'latin1'
  return encoding !== null && Buffer.isEncoding(encoding) ? encoding : 'utf-8'
}

/** The text of the file. A byte-order mark is no part of it. */
export function textOf(file: File, bytes: Uint8Array): string {
  return asText(
    file,
    Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString(encodingOf(file)),
  )
}

/** The text as it stands in the file. */
export function bytesOf(file: File, text: string): Uint8Array {
  const written = isOfWindows(file.encoding)
    ? text.replace(/[^\0-\x7f]/g, (sign) => {
        const place = OF_WINDOWS.indexOf(sign)
        return place < 0 ? sign : String.fromCharCode(128 + place)
      })
    : text
  return Buffer.from(written, encodingOf(file))
}

/** The lines without their line breaks. The last one counts even without a break. */
export async function* lines(file: File, pieces: AsyncIterable<string>): AsyncGenerator<string> {
  let rest = ''
  for await (const piece of pieces) {
    const parts = (rest + asText(file, piece)).split('\n')
    rest = parts.pop() ?? ''
    for (const line of parts) yield line.endsWith('\r') ? line.slice(0, -1) : line
  }
  if (rest !== '') yield rest
}

/** What Node.js has read, without the byte-order mark. */
function asText({ encoding }: File, read: string): string {
  if (isOfWindows(encoding)) return withSignsOfWindows(read)
  return read.startsWith('\uFEFF') ? read.slice(1) : read
}

/** Node.js reads each of these bytes as the sign with its number. */
export function withSignsOfWindows(read: string): string {
  return read.replace(/[\x80-\x9f]/g, (sign) => OF_WINDOWS[sign.charCodeAt(0) - 128]!)
}

function isOfWindows(encoding: string | null): boolean {
  return encoding !== null && /^(?:windows-1252|cp1252|iso-8859-1)$/i.test(encoding)
}

/** Copies the file to another one, which may belong to another driver. That one changes only when the copy is complete. */
export async function putFile(file: File, target: File): Promise<void> {
  if (!target) throw new Error('Destination file cannot be null')
  const fresh = target.fs.file(`${target.path}.${generateUID36()}`, target.type)
  try {
    await copyPieces(file, fresh)
    await fresh.rename(target)
    // Whoever looks for the session's temporary files finds the one that was asked for, with all that is known of it.
    target.fs.tempFiles.delete(fresh)
    target.fs.track(target)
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
