import type { Bytes } from '../../common/buffers'
import { isBuffer } from '../../common/values'
import { Directory } from './directory'
import type { WriteData } from './driver'
import { decryptFile, encryptFile } from './encryptedFile'
import type { CipherOutput } from './crypt'
import type { FS } from './fs'
import { folderOf, internalType, lastSegment, normalizePath } from './location'
import type { LocationType } from './location'

const BYTE_ORDER_MARK = '\uFEFF'

/**
 * A file of the app, which needn't exist yet. It has one reader, one writer and one read position: callers must finish
 * one operation before they start the next.
 */
export class File {
  type: LocationType
  /** Text encoding; null for a binary file. */
  encoding: string | null = null
  /** The file's name on the device of whoever has uploaded it. */
  originalName: string | undefined
  private normalizedPath = ''
  private heldPublicUrl: string | null

  constructor(
    readonly fs: FS,
    path: string,
    type?: LocationType | null,
    publicUrl?: string,
  ) {
    this.type = type || internalType.permanent
    this.path = path
    this.heldPublicUrl = publicUrl ?? fs.driver.getFilePublicUrl(this)
  }

  get path(): string {
    return this.normalizedPath
  }

  set path(path: string) {
    this.normalizedPath = normalizePath(path)
  }

  get publicUrl(): string | null {
    return this.heldPublicUrl
  }

  /**
   * The public address, or only its path and query. The cloud's end with the file's name, and let everybody read it. Whoever stores
   * one takes the relative address, and shows it behind `session.sync.serverUrl`: the server may move.
   */
  async getPublicUrl(options: { relative?: boolean } = {}): Promise<string | null> {
    // A file that isn't there has none.
    this.heldPublicUrl ??= await this.fs.driver.askFilePublicUrl(this).catch(() => null)
    if (!options.relative || this.heldPublicUrl === null) return this.heldPublicUrl
    return this.heldPublicUrl.replace(/^(?:filesystem:)?[a-z][a-z0-9+.-]*:\/\/[^/?#]*/i, '')
  }

  /** Must be called when the file has another place, or was written by something else. */
  async renewPublicUrl(): Promise<void> {
    this.heldPublicUrl = this.fs.driver.getFilePublicUrl(this)
    await this.getPublicUrl()
  }

  getFullPath(): string | null {
    return this.fs.driver.getFileFullPath(this)
  }

  name(): string {
    return lastSegment(this.path)
  }

  /** The text after the last dot of the name. ".profile" and "x." have none. */
  extension(): string {
    const name = this.name()
    const dot = name.lastIndexOf('.')
    return dot > 0 ? name.slice(dot + 1) : ''
  }

  /** Creates or empties the file and leaves it open for writing. "utf-8" begins it with a byte-order mark. */
  async create(encoding?: string | null): Promise<void> {
    if (encoding !== undefined) this.encoding = encoding === 'null' ? null : encoding
    await this.fs.driver.createFile(this)
    this.fs.track(this)
    this.forgetSnapshot()
    await this.getPublicUrl()
    if (this.encoding === 'utf-8') await this.write(BYTE_ORDER_MARK)
  }

  open(): Promise<void> {
    return this.fs.driver.openFile(this)
  }

  append(): Promise<void> {
    return this.fs.driver.openFileForAppend(this)
  }

  close(): Promise<void> {
    return this.fs.driver.close(this)
  }

  exists(): Promise<boolean> {
    return this.fs.driver.fileExists(this)
  }

  /** Calls `onLine` for each line of a file opened for reading; resolves after the last one or after `break`. */
  readLine(onLine: (line: string) => void): Promise<void> {
    return this.fs.driver.readLine(this, onLine)
  }

  break(): void {
    this.fs.driver.break(this)
  }

  /** Reads a block; without a length up to the end, without an offset from where the last read ended. */
  async read(length?: number | null, offset?: number | null): Promise<Uint8Array | null> {
    if (length && length < 1) throw new Error('Length must be greater than 0')
    return this.fs.driver.read(this, length || null, offset)
  }

  /** The whole file as text. In a page the app's resources are fetched, not read from its storage. */
  async readAll(): Promise<string> {
    const { driver, resourceOrigin } = this.fs
    if (resourceOrigin === null || !this.isFetchedResource()) return driver.readAll(this)
    const answer = await this.fs.url(resourceOrigin + this.path).get()
    if (answer.error) throw answer.error
    if (answer.status !== 200) throw new Error(`${this.path} answered ${answer.status}`)
    return answer.body as string
  }

  /** All bytes of the file. */
  async readContent(): Promise<Uint8Array> {
    try {
      await this.open()
      const length = await this.length()
      return (length > 0 ? await this.read(length, 0) : null) ?? new Uint8Array()
    } finally {
      await this.close()
    }
  }

  /** Creates or empties the file, and writes these bytes into it. */
  async writeContent(bytes: Bytes): Promise<void> {
    await this.create(null)
    try {
      await this.write(bytes)
    } finally {
      await this.close()
    }
  }

  readSync(): string | Uint8Array {
    const { driver } = this.fs
    if (!driver.readSync) throw new Error('readSync not supported by this driver')
    return driver.readSync(this)
  }

  /**
   * Writes to a file that was opened for writing. A text is written whole, and a record as JSON; of bytes, `offset` and
   * `size` choose a part. Without a position it follows the last write.
   */
  async write(
    data: string | object,
    offset?: number,
    size?: number,
    position?: number | null,
  ): Promise<void> {
    const content: WriteData = typeof data === 'string' || isBuffer(data) ? data : JSON.stringify(data)
    if (typeof content === 'string') this.encoding ??= 'utf-8'
    await this.fs.driver.write(this, content, offset, size, position)
    this.forgetSnapshot()
  }

  async copy(newPath: string): Promise<File> {
    const copy = this.fs.file(newPath, this.type)
    // Copying empties the target first, so a file can't be copied onto itself.
    if (copy.path === this.path) return copy
    await this.fs.driver.copyFile(this, copy)
    this.fs.track(copy)
    return copy
  }

  /**
   * Moves the file into a directory or a folder whose text ends with "/". Any other text is a new name within the same
   * folder.
   */
  async rename(target: string | File | Directory): Promise<void> {
    const moved = this.renameTarget(target)
    this.fs.mustOwn(moved)
    await this.fs.driver.renameObject(this, moved)
    this.path = moved.path
    this.type = moved.type
    this.fs.track(this)
    await this.renewPublicUrl()
  }

  length(): Promise<number> {
    return this.fs.driver.fileLength(this)
  }

  dateTime(): Promise<Date> {
    return this.fs.driver.fileDateTime(this)
  }

  async remove(): Promise<void> {
    await this.fs.driver.deleteFile(this)
    this.fs.tempFiles.delete(this)
  }

  async removeIfThere(): Promise<void> {
    try {
      await this.remove()
    } catch (error) {
      // Somebody else may have removed the file, too. Then nothing is wrong.
      if (await this.exists()) throw error
    }
  }

  async zip(): Promise<File> {
    const zipFile = this.fs.file(`${this.path}.zip`, this.type)
    await this.fs.driver.zipFile(this, zipFile)
    this.fs.track(zipFile)
    return zipFile
  }

  async unzip(path: string): Promise<Directory> {
    const directory = this.fs.directory(path, this.type)
    await this.fs.driver.unzip(this, directory)
    return directory
  }

  /** Copies the file to the file system of another driver. */
  put(target: File): Promise<void> {
    return this.fs.driver.put(this, target)
  }

  /** Replaces the content by its cipher under the key. */
  encrypt(key: string, output?: CipherOutput): Promise<void> {
    return encryptFile(this, key, output)
  }

  decrypt(key: string, output?: CipherOutput): Promise<void> {
    return decryptFile(this, key, output)
  }

  getDebugInfo(): Record<string, unknown> {
    return { _class: 'File', path: this.path, type: this.type, publicUrl: this.publicUrl }
  }

  /** Addresses of this kind go on showing the file as it was when they were made. */
  private forgetSnapshot(): void {
    if (this.heldPublicUrl?.startsWith('blob:')) this.heldPublicUrl = null
  }

  private isFetchedResource(): boolean {
    return (
      this.type === internalType.resource && this.path.startsWith('/') && this.path.includes('/resources/')
    )
  }

  private renameTarget(target: string | File | Directory): File {
    if (target instanceof File) return target
    if (target instanceof Directory) {
      const folder = target.path === '' ? '' : `${target.path}/`
      return this.fs.file(folder + this.name(), target.type)
    }
    const path = target.endsWith('/') ? target + this.name() : folderOf(this.path) + target
    return this.fs.file(path, this.type)
  }
}
