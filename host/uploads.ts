// Takes the files and fields of a form into the temporary folder of the app.

import busboy from 'busboy'
import { createWriteStream } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import type { IncomingMessage } from 'node:http'
import { extname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { generateUID36 } from '../common/ids'
import type { UploadedFile } from '../common/protocol'

const MOST_FILES = 20
const MOST_FIELDS = 1000
/** Most bytes of all fields of a form together. Unlike files they stay in memory. */
const MOST_FIELD_BYTES = 1024 * 1024

const FORM_TOO_LARGE = 'Il modulo è troppo grande.'

export interface ReceivedBody {
  files: UploadedFile[]
  body: unknown
}

export class TooLargeError extends Error {}

export interface UploadTarget {
  folder: string
  /** Public address of the folder. */
  publicUrl: string
  limit: number
}

export async function receiveBody(request: IncomingMessage, target: UploadTarget): Promise<ReceivedBody> {
  const type = request.headers['content-type'] ?? ''
  if (type.startsWith('multipart/form-data')) return receiveForm(request, target)
  return { files: [], body: await text(limited(request, target.limit)) }
}

async function receiveForm(
  request: IncomingMessage,
  { folder, publicUrl, limit }: UploadTarget,
): Promise<ReceivedBody> {
  await mkdir(folder, { recursive: true })
  const fields: Record<string, string> = {}
  const names: string[] = []
  const storing: Promise<UploadedFile>[] = []
  const form = busboy({
    headers: request.headers,
    defParamCharset: 'utf8',
    limits: { files: MOST_FILES, fileSize: limit, fieldSize: MOST_FIELD_BYTES, fields: MOST_FIELDS },
  })
  // Why the form is refused, if it is. It is still read to its end, or its sender would get no answer.
  let refusal = ''
  form.on('filesLimit', () => (refusal = `Non più di ${MOST_FILES} file alla volta.`))
  form.on('fieldsLimit', () => (refusal = FORM_TOO_LARGE))
  let fieldsLength = 0
  form.on('field', (name, value, { valueTruncated }) => {
    fieldsLength += valueTruncated ? MOST_FIELD_BYTES + 1 : name.length + value.length
    if (fieldsLength > MOST_FIELD_BYTES) refusal = FORM_TOO_LARGE
    else Object.defineProperty(fields, name, { value, enumerable: true, configurable: true })
  })
  form.on('file', (_field, content, { filename = '' }) => {
    const name = generateUID36() + safeExtension(filename)
    names.push(name)
    const stored = store(content, join(folder, name)).then(() => ({
      path: name,
      type: 'temp',
      publicUrl: `${publicUrl}/${name}`,
      originalName: filename,
    }))
    // The result is looked at when the whole form has come. Until then a failure must not count as unhandled.
    stored.catch(() => {})
    storing.push(stored)
  })
  try {
    await pipeline(request, form)
    if (refusal) throw new TooLargeError(refusal)
    return { files: await Promise.all(storing), body: fields }
  } catch (error) {
    await Promise.allSettled(storing)
    await Promise.all(names.map((name) => rm(join(folder, name), { force: true })))
    throw error
  }
}

async function store(content: Readable & { truncated?: boolean }, path: string): Promise<void> {
  await pipeline(content, createWriteStream(path))
  if (content.truncated) throw new TooLargeError('Il file è troppo grande.')
}

/** The sender's name gives only the extension, and only a plain one: it decides as what the file is served. */
function safeExtension(filename: string): string {
  const extension = extname(filename).toLowerCase()
  return /^\.[a-z0-9]{1,8}$/.test(extension) ? extension : ''
}

/**
 * Passes on the content up to the limit. It reads to the end in any case, because a sender who is cut off doesn't get
 * the answer.
 */
async function* limited(content: Readable, limit: number): AsyncGenerator<Uint8Array> {
  let size = 0
  for await (const piece of content as AsyncIterable<Uint8Array>) {
    size += piece.length
    if (size <= limit) yield piece
  }
  if (size > limit) throw new TooLargeError('La richiesta è troppo grande.')
}
