// One request and its one answer, alike in the page and on the server.

import type { Bytes } from '../../../common/buffers'
import type { File } from '../file'

export interface UrlRequestOptions {
  /** The method of a download. `get` sends it in place of GET. */
  method?: string
  headers?: Record<string, string>
  /** The parameters of the query, or the form fields of a POST or an upload. */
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
  /** Asks for compressed answers, as it does unless this is false. Only the server can choose. */
  gzip?: boolean
  /** The name of the uploaded file in the form. */
  fileName?: string
  nameField?: string
  fileContentType?: string
}

/** What `download` and `upload` add for the driver. */
export interface TransferOptions extends UrlRequestOptions {
  file: File
}

/** Any HTTP status is an answer. Only `error` tells that the request could not be completed. */
export interface UrlResponse {
  status?: number
  /** Names in lower case. */
  headers?: Record<string, string>
  body?: string | Uint8Array
  error?: Error
  /** After a download: the target. */
  file?: File
  /** The file's public address, after a download through the native shell. */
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
