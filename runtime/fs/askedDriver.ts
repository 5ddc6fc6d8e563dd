// A file system elsewhere, which does what it is asked by messages.

import { generateUID24, generateUID36 } from '../../common/ids'
import type { Directory } from './directory'
import type { FileDriver, FoundEntry, WriteData } from './driver'
import type { File } from './file'
import type { UrlRequestOptions, UrlResponse } from './http/types'
import type { Url } from './url'

/**
 * Turns most operations of a file driver into one call of ask, which a subclass carries to the
 * other side, and converts the answers to the types that the interface promises. A subclass
 * supplies ask itself, as well as reading, writing, requests and public addresses.
 */
export abstract class AskedDriver implements FileDriver {
  abstract readonly name: string
  /** Under these ids the other side keeps files open. */
  protected readonly ids = new WeakMap<File, string>()

  abstract getFilePublicUrl(file: File): string | null
  abstract askFilePublicUrl(file: File): Promise<string | null>
  abstract readLine(file: File, onLine: (line: string) => void): Promise<void>
  /**
   * Unlike its neighbours this returns no promise, so a caller can't wait for it or learn of a
   * later failure.
   */
  abstract break(file: File): void
  abstract read(file: File, length?: number | null, offset?: number | null): Promise<Uint8Array | null>
  abstract readAll(file: File): Promise<string>
  abstract write(
    file: File,
    data: WriteData,
    offset?: number,
    size?: number,
    position?: number | null,
  ): Promise<void>
  abstract httpRequest(url: Url, method: string, options?: UrlRequestOptions): Promise<UrlResponse>
  abstract put(localFile: File, target: File): Promise<void>

  /** Has the other side do this. Files and directories are among the arguments as they are. */
  protected abstract ask(operation: string, ...args: readonly unknown[]): Promise<unknown>

  /**
   * The path on the other side isn't known here, so callers must be ready for null with any file.
   */
  getFileFullPath(): null {
    return null
  }

  tempFileName(): string {
    // The name is made here, without a message to the other side.
    return generateUID36()
  }

  async createFile(file: File): Promise<void> {
    await this.open('createFile', file)
  }

  async openFile(file: File): Promise<void> {
    await this.open('openFile', file)
  }

  async openFileForAppend(file: File): Promise<void> {
    await this.open('openFileForAppend', file)
  }

  async close(file: File): Promise<void> {
    // A file that was never opened has no id and sends nothing. The id goes only after the answer,
    // so ask can still use it, and when asking fails it stays for another try.
    if (this.ids.has(file)) await this.ask('close', file)
    this.ids.delete(file)
  }

  async fileExists(file: File): Promise<boolean> {
    return Boolean(await this.ask('fileExists', file))
  }

  async copyFile(file: File, newFile: File): Promise<void> {
    await this.ask('copyFile', file, newFile)
  }

  async renameObject(object: File | Directory, target: File | Directory): Promise<void> {
    await this.ask('renameObject', object, target)
  }

  async fileLength(file: File): Promise<number> {
    return Number(await this.ask('fileLength', file))
  }

  async fileDateTime(file: File): Promise<Date> {
    // An answer may bring the time as text or as a Date; the constructor takes both.
    return new Date((await this.ask('fileDateTime', file)) as string | Date)
  }

  async deleteFile(file: File): Promise<void> {
    await this.ask('deleteFile', file)
  }

  async zipFile(file: File, zipFile: File): Promise<void> {
    await this.ask('zipFile', file, zipFile)
  }

  async unzip(file: File, directory: Directory): Promise<void> {
    await this.ask('unzip', file, directory)
  }

  async mkDir(directory: Directory): Promise<void> {
    await this.ask('mkDir', directory)
  }

  async dirExists(directory: Directory): Promise<boolean> {
    return Boolean(await this.ask('dirExists', directory))
  }

  async copyDir(source: Directory, target: Directory): Promise<void> {
    await this.ask('copyDir', source, target)
  }

  async readDirectory(directory: Directory, depth: number): Promise<FoundEntry[]> {
    const found = (await this.ask('readDirectory', directory, depth)) as { path: string; type: string }[]
    // Only the type "file" makes a file; an entry of any other type counts as a directory.
    return found.map(({ path, type }) => ({ path, isFile: type === 'file' }))
  }

  async zipDirectory(directory: Directory, zipFile: File): Promise<void> {
    await this.ask('zipDirectory', directory, zipFile)
  }

  async removeDirRecursive(directory: Directory): Promise<void> {
    await this.ask('removeDirRecursive', directory)
  }

  private async open(operation: string, file: File): Promise<void> {
    // The id must be there before ask runs, as the other side keeps the open file under it. A file
    // that is opened again without a close keeps its id, so both openings mean the same one.
    if (!this.ids.has(file)) this.ids.set(file, generateUID24())
    await this.ask(operation, file)
  }
}
