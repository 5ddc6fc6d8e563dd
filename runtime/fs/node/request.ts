// HTTP requests of the server.

import { createWriteStream } from 'node:fs'
import { request as requestHttp } from 'node:http'
import type { ClientRequest, IncomingMessage } from 'node:http'
import { request as requestHttps } from 'node:https'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import {
  brotliCompressSync,
  createBrotliDecompress,
  createGunzip,
  createInflate,
  deflateSync,
  gzipSync,
} from 'node:zlib'
import { toBytes } from '../../../common/buffers'
import { bringsFile, decoderFor } from '../../../common/http/answerContent'
import { requestContent } from '../../../common/http/requestContent'
import type { RequestContent } from '../../../common/http/types'
import type { File } from '../file'
import { toErrorAnswer } from '../http/errorAnswer'
import type { ProgressHandler, TransferOptions, UrlRequestOptions, UrlResponse } from '../http/types'
import type { Url } from '../url'
import { multipartBody } from './multipart'
import type { StreamedBody } from './multipart'
import { withSignsOfWindows } from './pieces'

const MOST_REDIRECTS = 10
/**
 * Milliseconds between two looks at the progress of an upload.
 */
const UPLOAD_REPORT_INTERVAL = 250
/** When nothing has moved on a connection for so many milliseconds, it has lost its server. */
const IDLE_LIMIT = 300_000

interface Coding {
  createDecoder(): Transform
  encode(text: string): Uint8Array
}

const GZIP: Coding = { createDecoder: createGunzip, encode: gzipSync }
/**
 * The keys are in lower case, as the header's value is lowered before the lookup. An encoding
 * without an entry leaves the body as it came.
 */
const CODINGS: ReadonlyMap<string, Coding> = new Map([
  ['gzip', GZIP],
  ['x-gzip', GZIP],
  ['deflate', { createDecoder: createInflate, encode: deflateSync }],
  ['br', { createDecoder: createBrotliDecompress, encode: brotliCompressSync }],
])

/** The file operations that transfers need, with their path checks. */
export interface TransferFiles {
  readPath(file: File): string
  /** Runs `write` on a new file, which replaces the target once it is complete. */
  store(file: File, write: (path: string) => Promise<void>): Promise<void>
  /** Is asked for the address of each redirect, too. */
  mayAsk?: ((address: URL) => boolean) | undefined
}

/**
 * Sends the request, follows its redirects and reads the last answer. One abort controller serves
 * all of it: the time limit, an idle connection and a stopped upload all end the request through
 * its signal. Failures come back as an error answer and are not thrown.
 */
export async function httpRequest(
  url: Url,
  method: string,
  options: UrlRequestOptions | TransferOptions,
  files: TransferFiles,
): Promise<UrlResponse> {
  const stop = new AbortController()
  // The limit spans redirects and the reading of the body, because the timer is cleared only at
  // the end. Without a limit, or with 0, no timer starts.
  const timer = options.timeOut
    ? setTimeout(() => stop.abort(new Error('timeout request error')), options.timeOut)
    : undefined
  try {
    const content = requestContent(url.url, method, options)
    if (options.gzip !== false && !content.headers.has('accept-encoding')) {
      content.headers.set('accept-encoding', 'gzip, deflate')
    }
    const answer = await followRedirects(content, url, files, stop)
    return await readAnswer(answer, url, method, options, files)
  } catch (error) {
    // After an abort the error caught here may only tell that something was aborted. The signal's
    // reason says why, such as a timeout or a handler that stopped the upload.
    return toErrorAnswer(stop.signal.aborted ? stop.signal.reason : error)
  } finally {
    clearTimeout(timer)
  }
}

async function followRedirects(
  content: RequestContent<File>,
  url: Url,
  files: TransferFiles,
  stop: AbortController,
): Promise<IncomingMessage> {
  let current = content
  // The first request is no redirect, so 10 redirects allow 11 requests. If the eleventh answer
  // redirects again, the loop ends in the error.
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const answer = await send(current, url, files, stop)
    const next = redirected(current, answer)
    if (!next) return answer
    // Nobody reads the body of a redirect. Unless it is drained, it holds on to its connection.
    answer.resume()
    current = next
  }
  throw new Error(`More than ${MOST_REDIRECTS} redirects`)
}

/** The request that a redirect asks for, as browsers make it. */
function redirected(content: RequestContent<File>, answer: IncomingMessage): RequestContent<File> | null {
  const { statusCode = 0, headers } = answer
  if (![301, 302, 303, 307, 308].includes(statusCode) || !headers.location) return null
  const from = new URL(content.address)
  const to = new URL(headers.location, from)
  // A copy, so the headers of the earlier request stay as they were. An origin includes scheme and
  // port, so a step from http to https on the same host also loses the credentials, and later
  // redirects don't bring them back.
  const next = new Map(content.headers)
  // Credentials are only for the host for which they were given.
  if (to.origin !== from.origin) for (const name of ['authorization', 'cookie']) next.delete(name)
  const { method } = content
  const onlyAsks = method === 'GET' || method === 'HEAD'
  // A 303 turns a PUT or POST into a GET but leaves a HEAD alone. 301 and 302 change only a POST,
  // while 307 and 308 repeat method and body.
  const becomesGet = statusCode === 303 ? !onlyAsks : statusCode < 303 && method === 'POST'
  if (!becomesGet) return { ...content, address: to.href, headers: next }
  // It described the body, which is dropped here.
  next.delete('content-type')
  return { method: 'GET', address: to.href, headers: next, body: { kind: 'none' } }
}

async function send(
  content: RequestContent<File>,
  url: Url,
  files: TransferFiles,
  stop: AbortController,
): Promise<IncomingMessage> {
  const address = new URL(content.address)
  if (address.protocol !== 'http:' && address.protocol !== 'https:')
    throw new Error(`Can't request ${content.address}`)
  // Checked before a connection is opened. Where mayAsk is not given, the result is undefined and
  // the request goes on.
  if (files.mayAsk?.(address) === false) throw new Error(`${address.origin} may not be asked from here`)
  const headers = Object.fromEntries(content.headers)
  // Built anew for each request, since a stream can be read only once and a 307 or 308 sends the
  // body again.
  const body = await streamedBody(content, files)
  if (body) {
    // The body has the last word on its type: that of a form has to name the boundary between its
    // parts.
    headers['content-type'] = body.contentType
    headers['content-length'] = String(body.length)
  }
  const request = (address.protocol === 'https:' ? requestHttps : requestHttp)(address, {
    method: content.method,
    headers,
    signal: stop.signal,
  })
  // Node.js only reports that a connection is idle and leaves it open, so the abort has to end it.
  request.setTimeout(IDLE_LIMIT, () => stop.abort(new Error('timeout request error')))
  // The listeners are in place before the body is sent, so an early answer or error isn't missed.
  const answered = new Promise<IncomingMessage>((resolve, reject) => {
    request.once('response', resolve)
    request.once('error', reject)
  })
  if (body) {
    // A server may answer and close before it has read the whole body. Then the answer counts, and not the failure to
    // send.
    sendBody(request, body, url.onUploadProgress, stop).catch(() => {})
  } else {
    request.end()
  }
  return answered
}

async function streamedBody(
  { body, headers }: RequestContent<File>,
  files: TransferFiles,
): Promise<StreamedBody | null> {
  switch (body.kind) {
    case 'none':
      return null
    case 'form':
      return multipartBody(body.fields, body.file, (file) => files.readPath(file))
    case 'data': {
      // The length has to count bytes and not characters: 'é' is one character but two bytes.
      const data = typeof body.data === 'string' ? Buffer.from(body.data) : toBytes(body.data)
      return {
        contentType: headers.get('content-type') ?? 'application/octet-stream',
        length: data.length,
        stream: Readable.from([data]),
      }
    }
  }
}

async function sendBody(
  request: ClientRequest,
  body: StreamedBody,
  onProgress: ProgressHandler,
  stop: AbortController,
): Promise<void> {
  let sent = 0
  let reported = 0
  const report = (): void => {
    // No report without movement since the last one. An empty body is therefore never reported.
    if (sent === reported) return
    reported = sent
    const end = endBy(onProgress, sent, body.length, 'upload stopped')
    if (end) stop.abort(end)
  }
  const counter = new Transform({
    transform(piece: Uint8Array, _encoding, done) {
      sent += piece.length
      done(null, piece)
    },
  })
  const timer = setInterval(report, UPLOAD_REPORT_INTERVAL)
  try {
    // The pipeline also ends the request after the last piece. The report that follows covers what
    // has passed since the last tick, which for a quick upload is everything.
    await pipeline(body.stream, counter, request)
    report()
  } finally {
    clearInterval(timer)
  }
}

async function readAnswer(
  answer: IncomingMessage,
  url: Url,
  method: string,
  options: UrlRequestOptions | TransferOptions,
  files: TransferFiles,
): Promise<UrlResponse> {
  const response: UrlResponse = { status: answer.statusCode ?? 0, headers: plainHeaders(answer) }
  const hasBody = method !== 'HEAD' && response.status !== 204 && response.status !== 304
  const body = decoded(answer, hasBody, url.onDownloadProgress)
  // An answer whose status brings no file is read like any other, so its body reaches the caller
  // and the target stays untouched.
  if (method === 'DOWNLOAD' && 'file' in options && bringsFile(response.status)) {
    // The promise settles once the body is written or has failed, so store knows whether the new
    // file is complete.
    await files.store(options.file, (path) => pipeline(body, createWriteStream(path)))
    return response
  }
  const bytes = Buffer.concat(await body.toArray())
  return {
    ...response,
    body:
      options.responseType === 'arraybuffer'
        ? bytes
        : answeredText(bytes, response.headers?.['content-type']),
  }
}

function answeredText(bytes: Uint8Array, contentType?: string): string {
  const decoder = decoderFor(contentType)
  // It drops a leading byte-order mark.
  const text = decoder.decode(bytes)
  // A byte 128 that was decoded as the character with that number becomes '€' here. Where the
  // decoder has already given '€', there is nothing left to replace.
  return decoder.encoding === 'windows-1252' ? withSignsOfWindows(text) : text
}

/** Why the transfer ends, if it does. After a failure of the handler it would otherwise never end. */
function endBy(onProgress: ProgressHandler, bytes: number, total: number, reason: string): Error | null {
  try {
    // Only false ends the transfer; a handler that returns nothing lets it go on.
    return onProgress(bytes, total) === false ? new Error(reason) : null
  } catch (error) {
    return toErrorAnswer(error).error!
  }
}

/** The decompressed body. Each piece that arrives is reported. */
function decoded(answer: IncomingMessage, hasBody: boolean, onProgress: ProgressHandler): Readable {
  // The length of the body as sent, so still compressed. The counter stands before the decoder and
  // counts the same bytes, which keeps both numbers comparable. It is 0 when the server names no
  // length.
  const total = Number(answer.headers['content-length'] ?? 0)
  // The header may name an encoding although the answer has no body.
  const coding = hasBody ? CODINGS.get(answer.headers['content-encoding']?.toLowerCase() ?? '') : undefined
  let received = 0
  const counter = new Transform({
    transform(piece: Uint8Array, _encoding, done) {
      received += piece.length
      // The answer may be complete already. So the reader is told, and not only the connection.
      done(endBy(onProgress, received, total, 'download stopped'), piece)
    },
    // A server may name an encoding and then send no bytes. The decoder gets a compressed empty
    // text instead, so that it doesn't fail on input that ends too early.
    flush: (done) => done(null, coding && received === 0 ? coding.encode('') : undefined),
  })
  const streams = coding ? [answer, counter, coding.createDecoder()] : [answer, counter]
  // An error in any of the streams reaches whoever reads the last one.
  pipeline(streams).catch((error: Error) => streams.at(-1)!.destroy(error))
  return streams.at(-1) as Readable
}

function plainHeaders(answer: IncomingMessage): Record<string, string> {
  // Node.js gives repeated set-cookie headers as a list; 'a=1' and 'b=2' become 'a=1, b=2'.
  const entries = Object.entries(answer.headers).filter(([, value]) => value !== undefined)
  return Object.fromEntries(
    entries.map(([name, value]) => [name, Array.isArray(value) ? value.join(', ') : value!]),
  )
}
