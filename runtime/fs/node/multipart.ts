// Writes a multipart form as a stream whose length is known, so that no file is ever whole in memory.

import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { formFrame } from '../../../common/http/multipart'
import type { FilePart } from '../../../common/http/types'
import type { File } from '../file'

export interface StreamedBody {
  contentType: string
  length: number
  stream: Readable
}

/**
 * Puts the file between the head and the tail of the form. `length` must equal what the stream
 * yields: a head of 100 bytes, a file of 1000 and a tail of 50 give 1150. The file must therefore
 * not change between `stat` and the end of the reading.
 */
export async function multipartBody(
  fields: readonly [name: string, value: string][],
  file: FilePart<File> | undefined,
  readPath: (file: File) => string,
): Promise<StreamedBody> {
  const { contentType, ...frame } = formFrame(fields, file)
  // Bytes, not characters, are counted: "é" in a field's name or value takes two.
  const [head, tail] = [Buffer.from(frame.head), Buffer.from(frame.tail)]
  const path = file && readPath(file.file)
  const size = path ? (await stat(path)).size : 0
  return {
    contentType,
    length: head.length + size + tail.length,
    stream: Readable.from(
      (async function* () {
        yield head
        // The file is opened only when the head has been taken, so a failure to open it appears as
        // an error of the stream.
        if (path) yield* createReadStream(path)
        yield tail
      })(),
    ),
  }
}
