// A folder behind a cloud connector as a file system. Only the cloud reaches connectors.

import { Buffer } from 'node:buffer'
import { StringDecoder } from 'node:string_decoder'
import { base64ToBuffer, bufferToBase64, toBytes } from '../../../common/buffers'
import { isBuffer, isRecord } from '../../../common/values'
import { AskedDriver } from '../askedDriver'
import { Directory } from '../directory'
import { selectedBytes } from '../driver'
import type { WriteData } from '../driver'
import { File } from '../file'
import { toErrorAnswer } from '../http/errorAnswer'
import type { UrlRequestOptions, UrlResponse } from '../http/types'
import { Url } from '../url'
import { bytesOf, encodingOf, lines, PIECE, putFile, textOf } from './pieces'

/** Has the connector do this with the folder. */
export type AskFolder = (operation: string, args: readonly unknown[]) => Promise<unknown>

/**
 * Both transfer methods get this as an error answer from httpRequest, without a message to the
 * connector.
 */
const NOT_THERE = 'Method not supported in remote file system'

/**
 * Operations become messages to the connector: ask turns the arguments into records, askFolder
 * carries them, and an answer that is a record of bytes becomes bytes again. Reads and writes are
 * cut to at most PIECE bytes per message.
 */
export class RemoteDriver extends AskedDriver {
  readonly name = 'remotefs'
  /**
   * Files whose reading by lines was told to end. They are held weakly, so a mark keeps no File in
   * memory.
   */
  private readonly stopped = new WeakSet<File>()

  constructor(
    private readonly askFolder: AskFolder,
    readonly place?: string,
  ) {
    super()
  }

  /** Browsers can't reach files behind a connector. */
  getFilePublicUrl(): null {
    return null
  }

  async askFilePublicUrl(): Promise<null> {
    return null
  }

  async readLine(file: File, onLine: (line: string) => void): Promise<void> {
    // A mark left by an earlier break would otherwise end this reading before its first line.
    this.stopped.delete(file)
    try {
      for await (const line of lines(file, this.texts(file))) {
        if (this.stopped.has(file)) break
        onLine(line)
      }
    } finally {
      await this.close(file)
    }
  }

  break(file: File): void {
    this.stopped.add(file)
  }

  /** A long block comes in pieces, so that others can be answered in between. */
  async read(file: File, length?: number | null, offset?: number | null): Promise<Uint8Array | null> {
    const pieces: Uint8Array[] = []
    // Without a length it reads until a piece comes back short or missing. A length of 600000 asks
    // for 262144, 262144 and 75712 bytes. Only the first piece names the offset; the others rely
    // on the connector to go on where the last one ended.
    for (let left = length ?? Number.POSITIVE_INFINITY; left > 0;) {
      const wanted = Math.min(left, PIECE)
      const piece = (await this.ask('read', file, wanted, pieces.length === 0 ? offset : null)) as Uint8Array
      if (piece) pieces.push(piece)
      if (!piece || piece.length < wanted) break
      left -= piece.length
    }
    return pieces.length > 0 ? Buffer.concat(pieces) : null
  }

  async readAll(file: File): Promise<string> {
    const reader = file.fs.file(file.path, file.type)
    return textOf(file, await reader.readContent())
  }

  async write(
    file: File,
    data: WriteData,
    offset?: number,
    size?: number,
    position?: number | null,
  ): Promise<void> {
    if (data === '') throw new Error('No data to write')
    const isText = typeof data === 'string'
    // Offset and size select from binary data only; a text is written whole, in the file's
    // encoding.
    const bytes = isText ? bytesOf(file, data) : selectedBytes(toBytes(data), offset, size)
    for (let at = 0; at < bytes.length; at += PIECE)
      await this.ask(
        'write',
        file,
        bytes.subarray(at, at + PIECE),
        0,
        0,
        at === 0 && !isText ? position : null,
      )
  }

  /** The connector's machine asks the address, which may be one that only this machine reaches. */
  async httpRequest(url: Url, method: string, options: UrlRequestOptions = {}): Promise<UrlResponse> {
    if (method === 'DOWNLOAD' || method === 'UPLOAD') return toErrorAnswer(NOT_THERE)
    try {
      // The arguments are converted only as a whole, not field by field, so bytes inside the
      // options need their record here. For the same reason the body of the answer is converted
      // back separately.
      const body = toRecord(options.body)
      const answer = (await this.ask('httpRequest', url, method, { ...options, body })) as RemoteResponse
      if (answer.error !== undefined) return toErrorAnswer(answer.error)
      return { ...answer, body: fromRecord(answer.body) as UrlResponse['body'], error: undefined }
    } catch (error) {
      return toErrorAnswer(error)
    }
  }

  put(file: File, target: File): Promise<void> {
    return putFile(file, target)
  }

  private async *texts(file: File): AsyncGenerator<string> {
    // The end of a piece may cut a character in two. The decoder keeps the first bytes until the
    // next piece brings the rest, so one decoder has to serve the whole file.
    const decoder = new StringDecoder(encodingOf(file))
    for (let offset = 0; ; offset += PIECE) {
      const piece = await this.read(file, PIECE, offset)
      if (piece) yield decoder.write(Buffer.from(piece))
      // A file of 600 KiB ends here with its third piece, which is short. One of exactly 512 KiB
      // needs a third request to learn that nothing follows.
      if (!piece || piece.length < PIECE) break
    }
    yield decoder.end()
  }

  protected async ask(operation: string, ...args: readonly unknown[]): Promise<unknown> {
    return fromRecord(await this.askFolder(operation, args.map(this.toArgument)))
  }

  /**
   * An arrow function, because map calls it without its object and it needs the ids.
   */
  private readonly toArgument = (value: unknown): unknown => {
    if (value instanceof File) return { _t: 'file', path: value.path, id: this.ids.get(value) }
    if (value instanceof Directory) return { _t: 'directory', path: value.path }
    return value instanceof Url ? { _t: 'url', url: value.url } : toRecord(value)
  }
}

/**
 * The answer as it arrives: the error is still a text, and the body may still be a record.
 */
interface RemoteResponse extends Omit<UrlResponse, 'error' | 'body'> {
  error?: string
  body?: unknown
}

/** Bytes travel as a record. */
export function toRecord(value: unknown): unknown {
  // The bytes 1, 2, 3 become { _t: 'buffer', data: 'AQID' }; other values pass unchanged.
  return isBuffer(value) ? { _t: 'buffer', data: bufferToBase64(value) } : value
}

export function fromRecord(value: unknown): unknown {
  return isRecord(value) && value._t === 'buffer' ? base64ToBuffer(String(value.data)) : value
}
