// The phone's files, for an app that runs in a native shell. The shell does what it is asked by messages.

import { toBytes } from '../../../common/buffers'
import { decodeText } from '../../../common/http/answerContent'
import { generateUID24 } from '../../../common/ids'
import type { ClientEvent } from '../../../common/protocol'
import { plainText } from '../../../common/texts'
import { asRecord } from '../../../common/values'
import { AskedDriver } from '../askedDriver'
import { Directory } from '../directory'
import { selectedBytes } from '../driver'
import type { WriteData } from '../driver'
import { File } from '../file'
import { toErrorAnswer } from '../http/errorAnswer'
import type { TransferOptions, UrlRequestOptions, UrlResponse } from '../http/types'
import { internalType, resourcePath } from '../location'
import type { Url } from '../url'

/** The shell's plugin for files. */
export const FILE_SERVICE = 'device-shelldriverhandler'
const NOT_HERE = 'Method not supported inside shell'
/** These answer a result and then an error, all others only an error. */
const WITH_RESULT: ReadonlySet<string> = new Set([
  'getFilePublicUrl',
  'read',
  'readAll',
  'fileLength',
  'fileDateTime',
  'readDirectory',
  'fileExists',
  'dirExists',
  'httpRequest',
])

/** What the shell gets. */
export interface FileCall {
  /** The file system that asks. */
  nid: string
  /** The operation. */
  cid: string
  /** The last one is the number of the call. */
  args: readonly unknown[]
}

/**
 * A call that has been sent but not answered. The operation is kept because the shape of the
 * answer depends on it.
 */
interface Waiting {
  operation: string
  resolve: (result: unknown) => void
  reject: (error: Error) => void
}

/**
 * Operations go through ask(), which numbers the call, stores its promise under that number and
 * sends the message. The shell answers later, in any order, through handleEvent(), which finds the
 * promise by the number and settles it. Nothing here sets a time limit, so a call without an
 * answer stays open.
 */
export class ShellDriver extends AskedDriver {
  readonly name = 'shelldriver'
  /**
   * Goes out with each call and is also the end of the id, so answers find the driver that asked.
   */
  private readonly nid = generateUID24()
  private calls = 0
  private readonly waiting = new Map<number, Waiting>()

  constructor(private readonly send: (call: FileCall) => void) {
    super()
  }

  /** The shell's answers go to the object with this id. */
  get id(): string {
    return FILE_SERVICE + this.nid
  }

  /** Only the shell knows it. */
  getFilePublicUrl(): null {
    return null
  }

  async askFilePublicUrl(file: File): Promise<string | null> {
    return (await this.ask('getFilePublicUrl', file)) as string | null
  }

  async read(file: File, length?: number | null, offset?: number | null): Promise<Uint8Array> {
    return (await this.ask('read', file, length, offset)) as Uint8Array
  }

  async readAll(file: File): Promise<string> {
    return (await this.ask('readAll', file)) as string
  }

  async write(
    file: File,
    data: WriteData,
    offset?: number,
    size?: number,
    position?: number | null,
  ): Promise<void> {
    // The part is cut out here, before sending. The shell therefore gets null for offset and size,
    // or it would apply them a second time to data that is already cut.
    const content = typeof data === 'string' ? data : selectedBytes(toBytes(data), offset, size)
    await this.ask('write', file, content, null, null, position)
  }

  /**
   * Being async, it rejects instead of throwing. The unsupported operations below that return
   * promises call it for the same rejection, while break() throws at once.
   */
  async readLine(): Promise<never> {
    throw new Error(NOT_HERE)
  }

  break(): never {
    throw new Error(NOT_HERE)
  }

  override zipFile(): Promise<never> {
    return this.readLine()
  }

  override zipDirectory(): Promise<never> {
    return this.readLine()
  }

  put(): Promise<never> {
    return this.readLine()
  }

  /**
   * The shell makes the request and handles the file of a transfer itself, so only the path and
   * type of that file are sent, not its content. Failures come back as an error answer and not as
   * a rejection.
   */
  async httpRequest(
    { url }: Url,
    method: string,
    options: UrlRequestOptions | TransferOptions = {},
  ): Promise<UrlResponse> {
    const { fileName, nameField, fileContentType, ...others } = options
    // Not all options have a file. The default of undefined lets one line serve both kinds, and
    // the spread below then adds nothing for a request without one.
    const { file, ...sent } = { file: undefined, ...others }
    const transfer = file && {
      _file: { path: file.path, type: file.type },
      _fileName: fileName,
      _nameField: nameField,
      _fileContentType: fileContentType,
    }
    try {
      // Bytes are always asked for, whatever the caller wants. This comes last so that it wins
      // over the caller's responseType, and text is decoded below by its content type.
      const asked = { ...sent, ...transfer, responseType: 'arraybuffer' }
      const answer = (await this.ask('httpRequest', { url }, method, asked)) as ShellResponse
      // An error can arrive inside the result as well as through a rejected call, and both end in
      // the same kind of answer.
      if (answer.error !== undefined) return toErrorAnswer(answer.error)
      const { body, headers, status, publicUrl } = answer
      const isText = options.responseType !== 'arraybuffer' && body instanceof Uint8Array
      // The address and the body are added only when the shell sent them, so the answer has no
      // keys with undefined values for these two.
      return {
        status,
        headers,
        ...(publicUrl !== undefined && { publicUrl }),
        ...(body !== undefined && { body: isText ? decodeText(body, headers?.['content-type']) : body }),
      }
    } catch (error) {
      return toErrorAnswer(error)
    }
  }

  /** Takes an answer of the shell. */
  handleEvent({ id, content }: ClientEvent): void {
    const answer = asRecord(content)
    if (id !== 'CB') {
      // The shell has no such plugin, and will answer nothing.
      for (const { reject } of this.waiting.values()) reject(new Error(plainText(answer.error)))
      this.waiting.clear()
      return
    }
    // An answer with an unknown number is ignored. A second answer to the same call is too,
    // because the first one removes its entry from the map.
    const { cbId, args } = asRecord(answer.result)
    const call = this.waiting.get(cbId as number)
    if (!call || !Array.isArray(args)) return
    this.waiting.delete(cbId as number)
    const [first, second] = args as unknown[]
    // For 'fileLength' the arguments 120 and null resolve with 120. For 'write' a single null
    // resolves with undefined, and a text in its place becomes the error.
    const [result, error] = WITH_RESULT.has(call.operation) ? [first, second] : [undefined, first]
    if (error === undefined || error === null) call.resolve(result)
    else call.reject(new Error(plainText(error)))
  }

  /**
   * The number is the last argument, after those of the operation. Counting begins at 1 and never
   * repeats within a driver, so each answer belongs to one call.
   */
  protected ask(operation: string, ...args: readonly unknown[]): Promise<unknown> {
    const number = ++this.calls
    return new Promise((resolve, reject) => {
      // The entry must be in the map before the message goes out, since an answer that comes
      // during send() would otherwise find nothing.
      this.waiting.set(number, { operation, resolve, reject })
      this.send({ nid: this.nid, cid: operation, args: [...args.map(this.toArgument), number] })
    })
  }

  /**
   * Files and directories become plain records that the shell can tell apart by _t; other values
   * pass unchanged. It is an arrow function in a field because map() calls it without the object,
   * and it needs this.ids.
   */
  private readonly toArgument = (value: unknown): unknown => {
    if (value instanceof File) {
      const { type } = value
      const path = type === internalType.resource ? resourcePath(value.path) : value.path
      return { _t: 'File', path, type, id: this.ids.get(value) }
    }
    return value instanceof Directory ? { _t: 'Directory', path: value.path, type: value.type } : value
  }
}

/**
 * Here the error is a plain text; toErrorAnswer makes the caller's form of it.
 */
interface ShellResponse extends Omit<UrlResponse, 'error'> {
  error?: string
}
