// Takes what HTTP requests bring: files into the temporary folder of the app, all else into memory.

import busboy from 'busboy'
import { createWriteStream } from 'node:fs'
import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import { extname, join } from 'node:path'
import { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { networkOf } from '../../common/networks'
import type { UploadedFile } from '../../common/protocol'
import type { HostAnswer } from '../answers'
import { SpareTime } from '../limits/spareTime'
import { TooLargeError } from './temporaryFiles'
import type { TemporaryFiles } from './temporaryFiles'

const MOST_FILES = 20
const MOST_FIELDS = 1000
/** Most bytes of all fields of a form together. Unlike files they stay in memory. */
const MOST_FIELD_BYTES = 1024 * 1024
/** Most bytes of all bodies that are in memory at a time. */
const MOST_IN_MEMORY = 32 * 1024 * 1024
/** Bytes that one network sends in a second without waiting for others. */
const PACE = 10 * 1024 * 1024

const FORM_TOO_LARGE = 'Il modulo è troppo grande.'
const TOO_MANY_FILES = `Non più di ${MOST_FILES} file alla volta.` as const

export interface ReceivedBody {
  files: UploadedFile[]
  body: unknown
}

export interface UploadTarget {
  files: TemporaryFiles
  /** Public address of the folder with these files. */
  publicUrl: string
  /** Most bytes of one file or body. */
  limit: number
}

/** What one request has in memory. */
interface Share {
  bytes: number
  readonly network: string
}

export class Uploads {
  private inMemory = 0
  /** The part of each network. */
  private readonly ofNetworks = new Map<string, number>()
  private readonly spare = new SpareTime(PACE)

  constructor(private readonly target: UploadTarget) {}

  async receive(request: IncomingMessage, remoteAddress: string): Promise<ReceivedBody> {
    const share: Share = { bytes: 0, network: networkOf(remoteAddress) }
    const hasRoom = (bytes: number): boolean => this.hasRoom(share, bytes)
    const isForm = request.headers['content-type']?.startsWith('multipart/form-data')
    const content = Readable.from(this.paced(request, remoteAddress))
    try {
      return isForm
        ? await receiveForm(request.headers, content, remoteAddress, this.target, hasRoom)
        : { files: [], body: await text(limited(content, hasRoom)) }
    } finally {
      this.take(share, -share.bytes)
    }
  }

  /** A body that stays a text, whatever it says of itself. */
  async receiveText(request: IncomingMessage, remoteAddress: string, most: number): Promise<string> {
    const share: Share = { bytes: 0, network: networkOf(remoteAddress) }
    try {
      return await text(
        limited(request, (bytes) => share.bytes + bytes <= most && this.hasRoom(share, bytes)),
      )
    } finally {
      this.take(share, -share.bytes)
    }
  }

  private async *paced(content: Readable, remoteAddress: string): AsyncGenerator<Uint8Array> {
    for await (const piece of content as AsyncIterable<Uint8Array>) {
      await this.spare.wait(remoteAddress, piece.length)
      yield piece
    }
  }

  private hasRoom(share: Share, bytes: number): boolean {
    // A network leaves as much free as it takes. Bodies that never end would otherwise keep everybody else's out.
    const ofNetwork = (this.ofNetworks.get(share.network) ?? 0) + bytes
    const free = MOST_IN_MEMORY - this.inMemory - bytes
    if (share.bytes + bytes > this.target.limit || ofNetwork > free) return false
    this.take(share, bytes)
    return true
  }

  private take(share: Share, bytes: number): void {
    const ofNetwork = (this.ofNetworks.get(share.network) ?? 0) + bytes
    if (ofNetwork > 0) this.ofNetworks.set(share.network, ofNetwork)
    else this.ofNetworks.delete(share.network)
    share.bytes += bytes
    this.inMemory += bytes
  }
}

/**
 * Passes on the content up to the limit. It reads to the end in any case, because a sender who is cut off doesn't get the
 * answer.
 */
async function* limited(content: Readable, hasRoom: (bytes: number) => boolean): AsyncGenerator<Uint8Array> {
  let isTooLarge = false
  for await (const piece of content as AsyncIterable<Uint8Array>) {
    isTooLarge ||= !hasRoom(piece.length)
    if (!isTooLarge) yield piece
  }
  if (isTooLarge) throw new TooLargeError('La richiesta è troppo grande.')
}

async function receiveForm(
  headers: IncomingHttpHeaders,
  content: Readable,
  remoteAddress: string,
  { files, publicUrl, limit }: UploadTarget,
  hasRoom: (bytes: number) => boolean,
): Promise<ReceivedBody> {
  const fields: Record<string, string> = {}
  const storing: Promise<UploadedFile>[] = []
  const form = busboy({
    headers,
    defParamCharset: 'utf8',
    limits: { files: MOST_FILES, fileSize: limit, fieldSize: MOST_FIELD_BYTES, fields: MOST_FIELDS },
  })
  // Why the form is refused, if it is. It is still read to its end, or its sender would get no answer.
  let refusal: HostAnswer | undefined
  form.on('filesLimit', () => (refusal = TOO_MANY_FILES))
  form.on('fieldsLimit', () => (refusal = FORM_TOO_LARGE))
  let fieldsLength = 0
  form.on('field', (name, value, { valueTruncated }) => {
    const length = name.length + value.length
    fieldsLength += valueTruncated ? MOST_FIELD_BYTES + 1 : length
    if (fieldsLength > MOST_FIELD_BYTES || !hasRoom(length)) refusal = FORM_TOO_LARGE
    else Object.defineProperty(fields, name, { value, enumerable: true, configurable: true })
  })
  const names: string[] = []
  const store = async (content: FileContent, filename: string): Promise<UploadedFile> => {
    try {
      const name = await files.create(remoteAddress, safeExtension(filename))
      names.push(name)
      await pipeline(content, createWriteStream(join(files.folder, name)))
      if (content.truncated) throw new TooLargeError('Il file è troppo grande.')
      return { path: name, type: 'temp', publicUrl: `${publicUrl}/${name}`, originalName: filename }
    } finally {
      content.resume()
    }
  }
  form.on('file', (_field, content, { filename = '' }) => {
    // It can break off before it has a place, or after it was refused. Nobody else takes its error then.
    content.on('error', () => undefined)
    if (refusal) {
      // Each file would wait for a place by itself.
      content.resume()
      return
    }
    const stored = store(content, filename)
    // The result is looked at when the whole form has come. Until then a failure must not count as unhandled.
    stored.catch((error: unknown) => {
      if (error instanceof TooLargeError) refusal = error.answer
    })
    storing.push(stored)
  })
  try {
    await pipeline(content, form)
    if (refusal) throw new TooLargeError(refusal)
    return { files: await Promise.all(storing), body: fields }
  } catch (error) {
    await Promise.allSettled(storing)
    await Promise.all(names.map((name) => files.remove(name)))
    throw error
  }
}

type FileContent = Readable & { truncated?: boolean }

/** The sender's name gives only the extension, and only a plain one: it decides as what the file is served. */
function safeExtension(filename: string): string {
  const extension = extname(filename).toLowerCase()
  return /^\.[a-z0-9]{1,8}$/.test(extension) ? extension : ''
}
