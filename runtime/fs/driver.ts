// What every place where files can be kept has to offer. Application code calls `File`, `Directory` and `Url`;
// these pass each operation on to the driver.

import type { Bytes } from '../../common/buffers'
import type { Directory } from './directory'
import type { File } from './file'
import type { Url } from './url'
import type { UrlRequestOptions, UrlResponse } from './http/types'

export interface FoundEntry {
  /** From the root of the location type. */
  readonly path: string
  readonly isFile: boolean
}

export interface FileDriver {
  readonly name: string
  /** The folder elsewhere whose files these are. Each driver of the same one reaches them. */
  readonly place?: string
  /** The address, or null when somebody else must be asked for it with `askFilePublicUrl`. */
  getFilePublicUrl(file: File): string | null
  askFilePublicUrl(file: File): Promise<string | null>
  /** An address under which a browser can show or save the file now, where the public one can't be opened. */
  addressToOpen?(file: File): Promise<string>
  /** The absolute path on the server's disk. Null elsewhere. */
  getFileFullPath(file: File): string | null
  /** A new name for a download that has no target. */
  tempFileName(): string

  /** Creates or empties the file and leaves it open for writing at position 0. */
  createFile(file: File): Promise<void>
  openFile(file: File): Promise<void>
  openFileForAppend(file: File): Promise<void>
  close(file: File): Promise<void>
  fileExists(file: File): Promise<boolean>
  /** Resolves after the last line, or after `break`. */
  readLine(file: File, onLine: (line: string) => void): Promise<void>
  break(file: File): void
  /** Reads from the offset, or from where the last read ended. */
  read(file: File, length?: number | null, offset?: number | null): Promise<Uint8Array | null>
  readAll(file: File): Promise<string>
  readSync?(file: File): string | Uint8Array
  write(file: File, data: WriteData, offset?: number, size?: number, position?: number | null): Promise<void>
  /** Writes the whole file at once, where many pieces would take long. */
  fill?(file: File, content: Blob): Promise<void>
  copyFile(file: File, newFile: File): Promise<void>
  renameObject(object: File | Directory, target: File | Directory): Promise<void>
  fileLength(file: File): Promise<number>
  fileDateTime(file: File): Promise<Date>
  deleteFile(file: File): Promise<void>
  zipFile(file: File, zipFile: File): Promise<void>
  unzip(file: File, directory: Directory): Promise<void>

  /** Creates every missing level. */
  mkDir(directory: Directory): Promise<void>
  dirExists(directory: Directory): Promise<boolean>
  copyDir(source: Directory, target: Directory): Promise<void>
  /** What is in the directory and in `depth` levels below it. */
  readDirectory(directory: Directory, depth: number): Promise<FoundEntry[]>
  zipDirectory(directory: Directory, zipFile: File): Promise<void>
  removeDirRecursive(directory: Directory): Promise<void>

  /** Never rejects. A request that could not be completed resolves with its `error`. */
  httpRequest(url: Url, method: string, options?: UrlRequestOptions): Promise<UrlResponse>
  /** Copies a local file to the file system of another driver. */
  put(localFile: File, target: File): Promise<void>
}

export type WriteData = string | Bytes

/** The part of the bytes that `write` stores. Without a size, or with 0, it goes up to the end. */
export function selectedBytes(bytes: Uint8Array, offset = 0, size = 0): Uint8Array {
  const start = Math.max(offset, 0)
  return bytes.subarray(start, size > 0 ? start + size : undefined)
}
