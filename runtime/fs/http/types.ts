// One request and its one answer, alike in the page and on the server.

import type { UrlRequestOptions } from '../../../common/http/types'
import type { File } from '../file'

export type { UrlRequestOptions } from '../../../common/http/types'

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
