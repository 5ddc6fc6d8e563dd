// Makes QR codes, as a picture or as lines for an SVG.

import { deflateSync } from 'node:zlib'
import type { QrCodeGenerateOptions } from 'uqr'
import type { File } from '../../fs/file'
import type { Session } from '../../session/session'
import { optionalPackage } from '../../errors/optionalPackage'

/** `path`: the dark squares, in a drawing of `size` units. */
export interface QRDrawing {
  readonly size: number
  readonly path: string
}

/** Pixels of each square in a picture. */
const SCALE = 8

export function createQRCode(
  app: Session,
  text: string,
  path?: undefined,
  options?: QrCodeGenerateOptions,
): Promise<QRDrawing>
export function createQRCode(
  app: Session,
  text: string,
  path: string,
  options?: QrCodeGenerateOptions,
): Promise<File>
export async function createQRCode(
  app: Session,
  text: string,
  path?: string,
  options: QrCodeGenerateOptions = {},
): Promise<QRDrawing | File> {
  const { encode } = await optionalPackage(() => import('uqr'), 'uqr', 'Making QR codes')
  const { size, data } = encode(text, { border: 4, ...options })
  if (path === undefined) {
    const dark = data.flatMap((row, y) => row.flatMap((isDark, x) => (isDark ? `M${x},${y}h1v1h-1z` : [])))
    return { size, path: dark.join('') }
  }
  const file = app.fs.file(path)
  await file.writeContent(png(data))
  return file
}

/** A picture with one bit for each pixel. */
function png(rows: readonly (readonly boolean[])[]): Uint8Array {
  const width = rows.length * SCALE
  const bytes = Math.ceil(width / 8)
  const lines = rows.map((row) => {
    const line = Buffer.alloc(bytes + 1)
    for (let x = 0; x < width; x++) if (!row[Math.floor(x / SCALE)]) line[1 + (x >> 3)]! |= 0x80 >> (x & 7)
    return line
  })
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(width, 4)
  header[8] = 1
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk(
      'IDAT',
      deflateSync(Buffer.concat(lines.flatMap((line) => Array.from({ length: SCALE }, () => line)))),
    ),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

function chunk(type: string, content: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(type), content])
  const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(content.length)
  sum.writeUInt32BE(crc32(named))
  return Buffer.concat([length, named, sum])
}

/** The check sum of a part of the picture. Node.js 20 doesn't always have it. */
function crc32(bytes: Uint8Array): number {
  let sum = -1
  for (const byte of bytes) {
    sum ^= byte
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0)
  }
  return ~sum >>> 0
}
