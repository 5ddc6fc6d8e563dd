// Writes a multipart form as a stream whose length is known, so that no file is ever whole in memory.

import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { generateUID36 } from '../../../common/ids'
import type { File } from '../file'
import type { FilePart } from '../http/types'

export interface StreamedBody {
  contentType: string
  length: number
  stream: Readable
}

export async function multipartBody(
  fields: readonly [name: string, value: string][],
  file: FilePart | undefined,
  readPath: (file: File) => string,
): Promise<StreamedBody> {
  const boundary = `form-${generateUID36()}`
  const parts: (Buffer | { path: string; length: number })[] = fields.map(([name, value]) =>
    Buffer.from(
      `--${boundary}\r\nContent-Disposition: form-data; name="${quoted(name)}"\r\n\r\n${value}\r\n`,
    ),
  )
  if (file) {
    const path = readPath(file.file)
    const disposition = `form-data; name="${quoted(file.name)}"; filename="${quoted(file.fileName)}"`
    const type = file.contentType.replace(/[\r\n]/g, '')
    parts.push(
      Buffer.from(`--${boundary}\r\nContent-Disposition: ${disposition}\r\nContent-Type: ${type}\r\n\r\n`),
      { path, length: (await stat(path)).size },
      Buffer.from('\r\n'),
    )
  }
  parts.push(Buffer.from(`--${boundary}--\r\n`))
  return {
    contentType: `multipart/form-data; boundary=${boundary}`,
    length: parts.reduce((sum, part) => sum + part.length, 0),
    stream: Readable.from(
      (async function* () {
        for (const part of parts) {
          if (Buffer.isBuffer(part)) yield part
          else yield* createReadStream(part.path)
        }
      })(),
    ),
  }
}

/** A name in the form in which browsers write it. */
function quoted(text: string): string {
  return text.replaceAll('\n', '%0A').replaceAll('\r', '%0D').replaceAll('"', '%22')
}
