// A request by HTTP, alike for the page, the server and the launcher. `File`: how they name a file that is sent.

import type { Bytes } from '../buffers'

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

/** The content of a request after the rules for bodies and headers have been applied. */
export interface RequestContent<File> {
  method: string
  address: string
  /** Names in lower case. */
  headers: Map<string, string>
  body: RequestBody<File>
}

export type RequestBody<File> =
  | { kind: 'none' }
  | { kind: 'data'; data: string | Bytes }
  | { kind: 'form'; fields: [name: string, value: string][]; file?: FilePart<File> }

export interface FilePart<File> {
  file: File
  name: string
  fileName: string
  contentType: string
}
