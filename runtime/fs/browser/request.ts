// HTTP requests of the page. They use the older `XMLHttpRequest`, because only that reports how much of an upload has
// been sent.

import { toBytes } from '../../../common/buffers'
import type { RequestBody } from '../../../common/http/types'
import type { File } from '../file'
import { toErrorAnswer } from '../http/errorAnswer'
import { decodeText, bringsFile, textInUtf8 } from '../../../common/http/answerContent'
import { requestContent } from '../../../common/http/requestContent'
import type { TransferOptions, UrlRequestOptions, UrlResponse } from '../http/types'
import type { Url } from '../url'

/** The file operations that transfers need. */
export interface TransferFiles {
  read(file: File): Promise<Blob>
  write(file: File, content: Blob): Promise<void>
}

/**
 * Prepares the request, sends it and turns the result into an answer. Everything happens inside
 * the try block, so an unreadable upload file, a timeout, a stopped transfer or a failed write of
 * a download comes back as an error answer and not as a rejection.
 */
export async function httpRequest(
  url: Url,
  method: string,
  options: UrlRequestOptions | TransferOptions,
  files: TransferFiles,
): Promise<UrlResponse> {
  try {
    const content = requestContent(url.url, method, options)
    const request = new XMLHttpRequest()
    // Headers can only be set on an opened request, so this has to come before the loop below.
    request.open(content.method, content.address)
    // Asks for the plain bytes, because readAnswer decodes the text itself by the content type. A
    // timeout of 0 in the next line means no limit.
    request.responseType = 'arraybuffer'
    request.timeout = options.timeOut ?? 0
    for (const [name, value] of content.headers) request.setRequestHeader(name, value)
    const body = await sendableBody(content.body, files)
    await sent(request, body, url)
    return await readAnswer(request, method, options, files)
  } catch (error) {
    return toErrorAnswer(error)
  }
}

async function sendableBody(
  body: RequestBody<File>,
  files: TransferFiles,
): Promise<string | Blob | FormData | null> {
  switch (body.kind) {
    case 'none':
      return null
    case 'data':
      return typeof body.data === 'string' ? body.data : new Blob([toBytes(body.data).slice()])
    case 'form': {
      const form = new FormData()
      for (const [name, value] of body.fields) form.append(name, value)
      if (body.file) {
        const content = await files.read(body.file.file)
        // Taking the slice from 0 to the full size keeps the content the same and only gives it
        // the content type for this part of the form.
        form.append(body.file.name, content.slice(0, content.size, body.file.contentType), body.file.fileName)
      }
      return form
    }
  }
}

/**
 * Settles when the transfer ends. The load event comes for every HTTP status, so a 404 resolves
 * here too; only timeouts, network errors and stops reject.
 */
function sent(request: XMLHttpRequest, body: string | Blob | FormData | null, url: Url): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = (reason: string): void => {
      // The rejection has to come before the abort. abort() fires the abort event, whose listener
      // would otherwise settle the promise first with the general 'request aborted'.
      reject(new Error(reason))
      request.abort()
    }
    // Listening for progress makes a browser ask the server for permission first, so this is only done for requests
    // with a body.
    if (body !== null) {
      request.upload.addEventListener('progress', ({ lengthComputable, loaded, total }) => {
        // Only an explicit false stops the transfer, so a callback that returns nothing lets it go
        // on. Progress without a known total isn't reported for uploads.
        if (lengthComputable && url.onUploadProgress(loaded, total) === false) stop('upload stopped')
      })
    }
    request.addEventListener('progress', ({ loaded, total }) => {
      if (url.onDownloadProgress(loaded, total) === false) stop('download stopped')
    })
    request.addEventListener('load', () => resolve())
    request.addEventListener('timeout', () => reject(new Error('timeout request error')))
    request.addEventListener('error', () => reject(new Error('unknown error')))
    request.addEventListener('abort', () => reject(new Error('request aborted')))
    request.send(body)
  })
}

async function readAnswer(
  request: XMLHttpRequest,
  method: string,
  options: UrlRequestOptions | TransferOptions,
  files: TransferFiles,
): Promise<UrlResponse> {
  const answer: UrlResponse = {
    status: request.status,
    headers: parseHeaders(request.getAllResponseHeaders()),
  }
  const type = answer.headers?.['content-type']
  // A request without a response body gives an empty array here, so the code below needs no check
  // for null.
  const body = new Uint8Array((request.response as ArrayBuffer | null) ?? new ArrayBuffer(0))
  // The caller's method is compared, not the one that was sent. When the status brings no file,
  // nothing is written and the body goes into the answer, so the caller can read an error text.
  if (method === 'DOWNLOAD' && 'file' in options && bringsFile(request.status)) {
    await files.write(options.file, new Blob([textInUtf8(body, type)]))
    return answer
  }
  return { ...answer, body: options.responseType === 'arraybuffer' ? body : decodeText(body, type) }
}

/** A later header of the same name wins. */
function parseHeaders(block: string): Record<string, string> {
  // Names are put in lower case, which the lookup of 'content-type' relies on. Only the first
  // colon divides a line: 'X-Time: 12:30' gives 'x-time' with the value '12:30'. Lines without a
  // name are skipped, so an empty block gives an empty object.
  const headers: Record<string, string> = {}
  for (const line of block.trim().split('\r\n')) {
    const colon = line.indexOf(':')
    if (colon > 0) headers[line.slice(0, colon).trim().toLowerCase()] = line.slice(colon + 1).trim()
  }
  return headers
}
