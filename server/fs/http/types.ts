// One request and its one answer, alike in the page and on the server.

import type { Bytes } from '../../../common/buffers'
import type { File } from '../file'

export interface UrlRequestOptions {
  /** With `get` sent in place of GET; with `download` the method of the request. */
  method?: string
  headers?: Record<string, string>
  /** The query; form fields for POST and uploads. */
  params?: Record<string, unknown>
  /** A text or bytes as they are; a record is sent as JSON. */
  body?: unknown
  /** Content type of a text or bytes. */
  bodyType?: string
  authentication?: { username: string; password: string }
  /** In milliseconds; no limit without it. */
  timeOut?: number
  /** "text" unless given; "arraybuffer" answers bytes. */
  responseType?: 'text' | 'arraybuffer'
  /** Server only: ask for compressed answers, as it does by default. */
  gzip?: boolean
  /** Of an upload's file part. */
  fileName?: string
  nameField?: string
  fileContentType?: string
}

/** What `download` and `upload` add for the driver. */
export interface TransferOptions extends UrlRequestOptions {
  file: File
}

/** Any HTTP status is an answer; `error` alone tells that the request did not complete. */
export interface UrlResponse {
  status?: number
  /** Names in lower case. */
  headers?: Record<string, string>
  body?: string | Uint8Array
  error?: Error
  /** After a download: the target. */
  file?: File
  /** After a download through the native shell: the file's public address. */
  publicUrl?: string
}

/** Answering false stops the transfer. The total is 0 while it is unknown. */
export type ProgressHandler = (bytes: number, total: number) => boolean | void

/** The content of a request after the rules for bodies and headers have been applied. */
export interface RequestContent {
  method: string
  address: string
  /** Names in lower case. */
  headers: Map<string, string>
  body: RequestBody
}

export type RequestBody =
  | { kind: 'none' }
  | { kind: 'data'; data: string | Bytes }
  | { kind: 'form'; fields: [name: string, value: string][]; file?: FilePart }

export interface FilePart {
  file: File
  name: string
  fileName: string
  contentType: string
}
