// HTTP requests for apps. On a phone they leave by the phone itself, because the app's page may only ask sites that allow it.

import { Capacitor, CapacitorHttp } from '@capacitor/core'
import type { HttpResponse } from '@capacitor/core'
import { base64ToBuffer, bufferToBase64, stringToBuffer, toBytes } from '../../common/buffers'
import { formFrame } from '../../common/http/multipart'
import { bringsFile, textInUtf8 } from '../../common/http/answerContent'
import { requestContent } from '../../common/http/requestContent'
import type { RequestBody, UrlRequestOptions } from '../../common/http/types'
import { within } from '../../common/within'
import type { AppFiles } from './appFiles'
import { fileErrorText, NO_ANSWER } from './errors'
import type { NamedPlace } from './places'

const JSON_TYPE = 'application/json'

/** The names that only transfers of files have. */
export interface AppRequestOptions extends UrlRequestOptions {
  /** What is sent, or where the answer is stored. */
  _file?: NamedPlace
  _fileName?: string
  _nameField?: string
  _fileContentType?: string
}

export interface AppResponse {
  status?: number
  headers?: Record<string, string>
  body?: string | Uint8Array
  publicUrl?: string
  error?: string
}

interface Sent {
  method: string
  url: string
  headers: Record<string, string>
  body: Uint8Array<ArrayBuffer> | undefined
}

interface Received {
  status: number
  headers: Record<string, string>
  bytes: Uint8Array<ArrayBuffer>
}

/** Never rejects: an `error` tells that there was no answer. */
export async function requestForApp(
  files: AppFiles,
  url: string,
  method: string,
  given?: AppRequestOptions,
): Promise<AppResponse> {
  const { _file: file, _fileName, _nameField, _fileContentType, ...options } = given ?? {}
  try {
    const content = requestContent(url, method, {
      ...options,
      fileName: _fileName,
      nameField: _nameField,
      fileContentType: _fileContentType,
      file,
    })
    const { type, body } = await bodyOf(content.body, files)
    if (type) content.headers.set('content-type', type)
    const headers = Object.fromEntries(content.headers)
    const request = { method: content.method, url: content.address, headers, body }
    const sending = send(request)
    const { timeOut } = options
    const answer = timeOut ? within(timeOut, sending, 'timeout request error') : sending
    const { status, headers: answered, bytes } = await answer
    if (method === 'DOWNLOAD' && file && bringsFile(status)) {
      await files.store(file, textInUtf8(bytes, answered['content-type']))
      return { status, headers: answered, publicUrl: await files.getFilePublicUrl(file) }
    }
    const isText = options.responseType !== 'arraybuffer'
    return { status, headers: answered, body: isText ? new TextDecoder().decode(bytes) : bytes }
  } catch (error) {
    return { error: fileErrorText(error) }
  }
}

/** Sends a file of the app in the way that its cloud takes it. `command`: what the cloud shall do with it. */
export function uploadForApp(
  files: AppFiles,
  url: string,
  command: string,
  { path, name, type }: { path: string; name: string; type: string },
): Promise<AppResponse> {
  return requestForApp(files, uploadAddress(url, command), 'UPLOAD', {
    _file: { path },
    _fileName: name,
    _fileContentType: type,
  })
}

export function uploadAddress(url: string, command: string): string {
  return `${url.split('?')[0]}?mode=rest&${command}`
}

async function bodyOf(
  body: RequestBody<NamedPlace>,
  files: AppFiles,
): Promise<{ type?: string; body?: Uint8Array<ArrayBuffer> }> {
  if (body.kind === 'none') return {}
  if (body.kind === 'data')
    return { body: typeof body.data === 'string' ? stringToBuffer(body.data) : toBytes(body.data).slice() }
  const { contentType, head, tail } = formFrame(body.fields, body.file)
  const content = body.file ? [await files.read(body.file.file)] : []
  const form = new Blob([head, ...content, tail])
  return { type: contentType, body: new Uint8Array(await form.arrayBuffer()) }
}

async function send({ method, url, headers, body }: Sent): Promise<Received> {
  const unknown = (cause: unknown): never => {
    throw new Error(NO_ANSWER, { cause })
  }
  if (!Capacitor.isNativePlatform()) {
    const answer = await fetch(url, { method, headers, body }).catch(unknown)
    const bytes = new Uint8Array(await answer.arrayBuffer())
    return { status: answer.status, headers: Object.fromEntries(answer.headers), bytes }
  }
  const answer = await CapacitorHttp.request({
    method,
    url,
    headers,
    responseType: 'arraybuffer',
    ...(body && dataOf(body, headers['content-type'])),
  }).catch(unknown)
  const named = Object.entries(answer.headers).map(([name, value]) => [name.toLowerCase(), value])
  const answered = Object.fromEntries(named) as Received['headers']
  const bytes = method === 'HEAD' ? new Uint8Array() : bytesOf(answer, answered)
  return { status: answer.status, headers: answered, bytes }
}

/** Android sends JSON as it gets it, whatever the type of the data says. */
function dataOf(body: Uint8Array, type = ''): { data: string; dataType?: 'file' } {
  return type.includes(JSON_TYPE)
    ? { data: new TextDecoder().decode(body) }
    : { data: bufferToBase64(body), dataType: 'file' }
}

/**
 * Phones read JSON by themselves, whatever was asked for, but not its further types. Android also gives what comes with an error as
 * text.
 */
function bytesOf({ data, status }: HttpResponse, answered: Received['headers']): Uint8Array<ArrayBuffer> {
  const type = answered['content-type']
  // Nothing is no JSON, and an iPhone says so in the place of the answer.
  if (data === '' || answered['content-length'] === '0') return new Uint8Array()
  if (typeof data !== 'string' || type?.includes(JSON_TYPE)) return stringToBuffer(JSON.stringify(data))
  const isText = status >= 400 && Capacitor.getPlatform() === 'android'
  return isText ? stringToBuffer(data) : base64ToBuffer(data)
}
