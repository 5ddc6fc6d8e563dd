// The rules for the method, address, headers and body of a request, for every driver.

import { toBase64 } from '../buffers'
import { plainText } from '../texts'
import { isBuffer, isRecord } from '../values'
import type { RequestBody, RequestContent, UrlRequestOptions } from './types'

type Options<File> = UrlRequestOptions & { file?: File }
interface Named {
  readonly path: string
}

const CONTENT_TYPE = 'content-type'
const FORM_ENCODED = 'application/x-www-form-urlencoded'

/** Throws when the body can't be sent. */
export function requestContent<File extends Named>(
  address: string,
  method: string,
  options: Options<File>,
): RequestContent<File> {
  const headers = new Map(
    Object.entries(options.headers ?? {}).map(([name, value]) => [name.toLowerCase(), value]),
  )
  if (options.authentication) {
    const { username, password } = options.authentication
    headers.set('authorization', `Basic ${basicCredentials(`${username}:${password}`)}`)
  }
  const sent = realMethod(method, options)
  const formEncoded = isFormEncoded(sent, headers, options)
  const body = requestBody(method, options, headers, formEncoded)
  return {
    method: sent,
    address: body.kind === 'form' || formEncoded ? address : withQuery(address, options.params),
    headers,
    body,
  }
}

function realMethod(method: string, options: UrlRequestOptions): string {
  if (method === 'DOWNLOAD') return options.method ?? 'GET'
  return method === 'UPLOAD' ? 'POST' : method
}

/** The address's own query stays as it is written. Params with the same names replace its values. */
function withQuery(address: string, params: Record<string, unknown> | undefined): string {
  const entries = Object.entries(params ?? {})
  if (entries.length === 0) return address
  const [beforeFragment = '', ...fragment] = address.split('#')
  const questionMark = beforeFragment.indexOf('?')
  const own = questionMark < 0 ? '' : beforeFragment.slice(questionMark + 1)
  const replaced = new Set(entries.map(([name]) => name))
  const kept = own.split('&').filter((pair) => pair !== '' && !replaced.has(nameIn(pair)))
  const path = questionMark < 0 ? beforeFragment : beforeFragment.slice(0, questionMark)
  return [`${path}?${[...kept, ...encodedPairs(entries)].join('&')}`, ...fragment].join('#')
}

/** The decoded name in one pair of a query. */
function nameIn(pair: string): string {
  const [[name = ''] = []] = new URLSearchParams(pair)
  return name
}

function requestBody<File extends Named>(
  method: string,
  options: Options<File>,
  headers: Map<string, string>,
  formEncoded: boolean,
): RequestBody<File> {
  if (options.body !== undefined && options.body !== null && options.body !== '')
    return customBody(options, headers)
  if (isForm(method, headers.get(CONTENT_TYPE))) {
    // The form's own type names the text between its parts, which the caller can't know.
    headers.delete(CONTENT_TYPE)
    return formBody(method, options)
  }
  if (!formEncoded) return { kind: 'none' }
  return { kind: 'data', data: encodedPairs(Object.entries(options.params ?? {})).join('&') }
}

function customBody({ body, bodyType }: UrlRequestOptions, headers: Map<string, string>): RequestBody<never> {
  if (isBuffer(body) || typeof body === 'string') {
    if (bodyType) headers.set(CONTENT_TYPE, bodyType)
    else if (!headers.has(CONTENT_TYPE)) headers.set(CONTENT_TYPE, 'application/octet-stream')
    return { kind: 'data', data: body }
  }
  if (!isRecord(body) && !Array.isArray(body)) throw new Error('Custom body must be string or ArrayBuffer')
  headers.set(CONTENT_TYPE, 'application/json')
  return { kind: 'data', data: jsonText(body) }
}

function formBody<File extends Named>(method: string, options: Options<File>): RequestBody<File> {
  const fields = Object.entries(options.params ?? {}).map(([name, value]): [string, string] => [
    name,
    fieldText(value),
  ])
  if (method !== 'UPLOAD' || !options.file) return { kind: 'form', fields }
  const { file, fileName, nameField = 'file', fileContentType = 'application/octet-stream' } = options
  const part = {
    file,
    name: nameField,
    fileName: fileName ?? file.path.replace(/^.*[/\\:]/, ''),
    contentType: fileContentType,
  }
  return { kind: 'form', fields, file: part }
}

/** An upload always is one: otherwise it would leave without its file. */
function isForm(method: string, type = 'multipart/form-data'): boolean {
  return method === 'UPLOAD' || (method === 'POST' && type.toLowerCase().startsWith('multipart/form-data'))
}

/** Whether the params are sent as the body. A browser sends no body with GET and HEAD, whatever the header says. */
function isFormEncoded(method: string, headers: Map<string, string>, { body }: UrlRequestOptions): boolean {
  if (body || method === 'GET' || method === 'HEAD') return false
  return (headers.get(CONTENT_TYPE) ?? '').toLowerCase().startsWith(FORM_ENCODED)
}

function encodedPairs(entries: [string, unknown][]): string[] {
  return entries.map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(fieldText(value))}`)
}

function fieldText(value: unknown): string {
  return value === null || value === undefined ? '' : plainText(value)
}

function jsonText(body: object): string {
  try {
    return JSON.stringify(body)
  } catch (cause) {
    throw new Error('Cannot stringify custom body', { cause })
  }
}

function basicCredentials(text: string): string {
  // Basic authentication writes each character as one byte. Others can't be sent.
  if (/[\u{100}-\u{10FFFF}]/u.test(text))
    throw new Error('User name and password may hold only Latin-1 characters')
  return toBase64(text, { encoding: 'ascii' })
}
