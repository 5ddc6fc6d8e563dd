// The server's disk as the file system of an installed app.

import { constants, readFileSync } from 'node:fs'
import { copyFile, cp, mkdir, open, readdir, readFile, rename, rm, stat, unlink } from 'node:fs/promises'
import type { FileHandle } from 'node:fs/promises'
import { relative, resolve, sep } from 'node:path'
import { toBytes } from '../../../common/buffers'
import { generateUID36 } from '../../../common/ids'
import type { Directory } from '../directory'
import { selectedBytes } from '../driver'
import type { FileDriver, FoundEntry, WriteData } from '../driver'
import type { File } from '../file'
import type { TransferOptions, UrlRequestOptions, UrlResponse } from '../http/types'
import { unpackedPath } from '../location'
import type { Location } from '../location'
import { OpenFiles } from '../openFiles'
import type { Url } from '../url'
import { appPlaces, TYPE_FOLDERS } from './paths'
import type { Access, Places } from './paths'
import { bytesOf, encodingOf, lines, putFile, textOf } from './pieces'
import { httpRequest } from './request'
import { unzipInto, zipInto } from './zip'

/** Where the next block begins. */
interface Opened {
  /**
   * A file's reader and writer each have an `Opened` of their own, so reading doesn't move the
   * place where the next write goes.
   */
  handle: FileHandle
  position: number
}

export interface NodeDriverOptions {
  /** The app's folder on the server. */
  rootPath: string
  /** Base address under which the server serves the app's files. */
  publicUrl: string
  /** What the driver may reach, if it isn't the folders of an app. */
  places?: Places
  /** Whether these addresses may be asked. Without it all may. */
  mayAsk?: (address: URL) => boolean
}

/**
 * Every path is looked up in `places` before the disk is touched, through `checkPath`, which
 * answers null, or `allowed`, which throws. Open handles are kept per file in `openFiles` until
 * `close`. Copies, archives and downloads are written beside their target and then renamed over
 * it.
 */
export class NodeDriver implements FileDriver {
  readonly name = 'nodedriver'
  readonly appRoot: string
  readonly publicUrl: string
  private readonly places: Places
  private readonly mayAsk: ((address: URL) => boolean) | undefined
  private readonly openFiles = new OpenFiles<Opened, Opened>()

  constructor({ rootPath, publicUrl, places, mayAsk }: NodeDriverOptions) {
    this.appRoot = resolve(rootPath.replaceAll('\\', '/'))
    this.publicUrl = publicUrl.replace(/\/$/, '')
    this.places = places ?? appPlaces(this.appRoot)
    this.mayAsk = mayAsk
  }

  /** The absolute path, for code that hands the file to another program. Null when the object lies where it may not. */
  checkPath(access: Access, object: Location): string | null {
    return this.places.find(access, object)
  }

  /** The server never serves private files, so they have no address. */
  getFilePublicUrl(file: File): string | null {
    if (file.type === 'private') return null
    // Encodes each segment by itself, so that the "/" between them stays: "a b/c#.txt" becomes
    // "a%20b/c%23.txt".
    const path = file.path.split('/').map(encodeURIComponent).join('/')
    return `${this.publicUrl}/${TYPE_FOLDERS[file.type]}/${path}`
  }

  async askFilePublicUrl(file: File): Promise<string | null> {
    return this.getFilePublicUrl(file)
  }

  getFileFullPath(file: File): string | null {
    return this.checkPath('read', file)
  }

  tempFileName(): string {
    return generateUID36()
  }

  async createFile(file: File): Promise<void> {
    // O_TRUNC empties an existing file at once, before anything is written.
    await this.openWriter(file, constants.O_WRONLY | constants.O_CREAT | constants.O_TRUNC)
  }

  async openFile(file: File): Promise<void> {
    const state = this.openFiles.of(file)
    // The new handle is opened before the old one is closed. If opening fails, the earlier reader
    // stays usable with its position.
    const handle = await open(this.allowed('read', file), 'r')
    await state.reader?.handle.close()
    state.reader = { handle, position: 0 }
  }

  async openFileForAppend(file: File): Promise<void> {
    const path = this.allowed('write', file)
    try {
      // Without O_TRUNC the content stays. O_APPEND is left out on purpose of `write`: with it,
      // Linux ignores positions and puts everything at the end, so a block could not replace
      // earlier bytes.
      await this.openWriter(file, constants.O_WRONLY | constants.O_CREAT)
      // Measured after opening, so a file that was only just created starts at 0.
      this.openFiles.writerOf(file).position = (await stat(path)).size
    } catch (cause) {
      throw new Error('Open file for append error', { cause })
    }
  }

  async close(file: File): Promise<void> {
    const { reader, writer } = this.openFiles.close(file)
    await reader?.handle.close()
    await writer?.handle.close()
  }

  async fileExists(file: File): Promise<boolean> {
    const path = this.checkPath('read', file)
    // A path that may not be reached counts as a missing file here and doesn't throw.
    return path !== null && (await kindOf(path)) === 'file'
  }

  readLine(file: File, onLine: (line: string) => void): Promise<void> {
    const encoding = encodingOf(file)
    // Starts at the reader's position, not at the beginning of the file. `autoClose: false` leaves
    // the handle open when the stream ends, because the handle belongs to `openFiles` and is
    // closed by `close`.
    const linesOf = ({ handle, position }: Opened): AsyncIterable<string> =>
      lines(
        file,
        handle.createReadStream({ encoding, start: position, autoClose: false }) as AsyncIterable<string>,
      )
    return this.openFiles.readLine(file, linesOf, onLine)
  }

  break(file: File): void {
    this.openFiles.break(file)
  }

  async read(file: File, length?: number | null, offset?: number | null): Promise<Uint8Array | null> {
    this.allowed('read', file)
    const reader = this.openFiles.readerOf(file)
    // An offset also moves the position: reading 2 bytes at offset 1 lets the next read begin at
    // 3.
    const start = offset ?? reader.position
    const available = Math.max((await reader.handle.stat()).size - start, 0)
    // The buffer is never larger than the rest of the file. With 10 bytes, position 8 and length
    // 4, two bytes are read and the position becomes 10; the next read finds 0 available and
    // returns null. Without a length, the whole rest is read.
    const buffer = new Uint8Array(Math.min(length ?? available, available))
    const { bytesRead } = await reader.handle.read(buffer, 0, buffer.length, start)
    reader.position = start + bytesRead
    return bytesRead === 0 ? null : buffer.subarray(0, bytesRead)
  }

  async readAll(file: File): Promise<string> {
    return textOf(file, await readFile(this.allowed('read', file)))
  }

  readSync(file: File): string | Uint8Array {
    const path = this.allowed('read', file)
    // An encoding of null asks for the bytes as they are; otherwise they are decoded as in
    // `readAll`.
    return file.encoding === null ? readFileSync(path) : textOf(file, readFileSync(path))
  }

  async write(
    file: File,
    data: WriteData,
    offset?: number,
    size?: number,
    position?: number | null,
  ): Promise<void> {
    const writer = this.openFiles.writerOf(file)
    // Only an empty text is refused. Empty binary data passes, and the loop below then has nothing
    // to do.
    if (data === '') throw new Error('No data to write')
    const text = typeof data === 'string'
    const bytes = text ? bytesOf(file, data) : selectedBytes(toBytes(data), offset, size)
    // Only binary data can choose its place; a text goes where the last write ended. The chosen
    // position stays in force, so later writes follow on from there.
    if (!text && typeof position === 'number' && position >= 0) writer.position = position
    let written = 0
    // One call may write fewer bytes than it was given, so the rest is offered again until all are
    // on the disk.
    while (written < bytes.length) {
      const { bytesWritten } = await writer.handle.write(
        bytes,
        written,
        bytes.length - written,
        writer.position,
      )
      written += bytesWritten
      writer.position += bytesWritten
    }
  }

  async copyFile(file: File, newFile: File): Promise<void> {
    const source = this.allowed('read', file, 'Invalid old path')
    const target = this.allowed('write', newFile, 'Invalid new path')
    if ((await kindOf(source)) !== 'file') throw new Error("Error: file to copy doesn't exist")
    // The source is read in full before the target is replaced. Copying a file onto itself
    // therefore keeps its content.
    await replaceWhenComplete(target, (fresh) => copyFile(source, fresh))
  }

  async renameObject(object: File | Directory, target: File | Directory): Promise<void> {
    // Moving takes the object away from its old place, so the source needs write access too. That
    // is what stops a resource from being renamed.
    const from = this.allowed('write', object, 'Invalid old path')
    // The folder of a whole location type can't be moved away.
    if (from === this.places.root(object.type)) throw new Error('Invalid old path')
    await rename(from, this.allowed('write', target, 'Invalid new path'))
  }

  async fileLength(file: File): Promise<number> {
    return (await stat(this.allowed('read', file))).size
  }

  async fileDateTime(file: File): Promise<Date> {
    return (await stat(this.allowed('read', file))).mtime
  }

  async deleteFile(file: File): Promise<void> {
    await unlink(this.allowed('write', file))
  }

  async zipFile(file: File, zipFile: File): Promise<void> {
    const source = this.allowed('read', file, 'Invalid paths')
    const target = this.allowed('write', zipFile, 'Invalid paths')
    // The archive holds a single entry under the file's bare name, without its folders.
    await replaceWhenComplete(target, (fresh) => zipInto(fresh, [{ name: file.name(), path: source }]))
  }

  async unzip(file: File, directory: Directory): Promise<void> {
    const archive = this.allowed('read', file)
    // Made before any entry is looked at, so it remains, perhaps empty, when the archive is
    // refused.
    await mkdir(this.allowed('write', directory, 'Invalid newPath'), { recursive: true })
    // Called with each entry's name to get its target. `unpackedPath` stops names that climb out
    // of the folder, and `allowed` stops those that stay inside but reach a place of another type,
    // such as "private/x.txt" in the permanent root.
    await unzipInto(archive, (entryName) => {
      const path = unpackedPath(directory.path, entryName)
      return this.allowed('write', { type: directory.type, path }, 'Invalid newPath')
    })
  }

  async mkDir(directory: Directory): Promise<void> {
    await mkdir(this.allowed('write', directory), { recursive: true })
  }

  async dirExists(directory: Directory): Promise<boolean> {
    const path = this.checkPath('read', directory)
    return path !== null && (await kindOf(path)) !== null
  }

  async copyDir(source: Directory, target: Directory): Promise<void> {
    const from = this.allowed('read', source, 'Invalid paths')
    const to = this.allowed('write', target, 'Invalid paths')
    if ((await kindOf(from)) === null) throw new Error(`Directory ${source.path} doesn't exist`)
    // Only a copy of the whole root can meet the reserved folders. When the filter refuses a
    // folder, `cp` skips everything below it as well.
    const root = from === this.places.root(source.type)
    // The folders of other types lie in the permanent one, but don't belong to it.
    await cp(from, to, { recursive: true, filter: (path) => !root || !this.places.isReserved(path) })
  }

  async readDirectory(directory: Directory, depth: number): Promise<FoundEntry[]> {
    const root = this.places.root(directory.type)
    const found = await this.walk(this.allowed('read', directory), depth, directory.type === 'permanent')
    // Paths count from the root of the location type, not from the folder that was read: listing
    // "out" gives "out/b.bin". They can thus be passed straight back as locations.
    return found.map(({ path, isFile }) => ({ path: relative(root, path).split(sep).join('/'), isFile }))
  }

  async zipDirectory(directory: Directory, zipFile: File): Promise<void> {
    const source = this.allowed('read', directory, 'Invalid paths')
    const target = this.allowed('write', zipFile, 'Invalid paths')
    if ((await kindOf(source)) !== 'directory') throw new Error("Directory doesn't exist")
    const found = await this.walk(source, Number.POSITIVE_INFINITY, directory.type === 'permanent')
    // Names count from the zipped folder. A folder's name ends in "/", which keeps empty folders
    // in the archive. An earlier archive at the target path is left out, and so is everything with
    // a segment that begins with ".", such as ".cache/a.txt".
    const entries = found
      .map(({ path, isFile }) => ({
        name: relative(source, path).split(sep).join('/') + (isFile ? '' : '/'),
        path,
      }))
      .filter(
        ({ name, path }) => path !== target && !name.split('/').some((segment) => segment.startsWith('.')),
      )
    await replaceWhenComplete(target, (fresh) => zipInto(fresh, entries))
  }

  async removeDirRecursive(directory: Directory): Promise<void> {
    const path = this.allowed('write', directory)
    // The folder of a location type stays itself, and so do the folders of other types in it.
    const isRoot = path === this.places.root(directory.type)
    // For a root, depth 0 gives its direct entries without the reserved ones, and each of them is
    // removed whole. Any other folder goes itself.
    const gone = isRoot
      ? (await this.walk(path, 0, directory.type === 'permanent')).map((entry) => entry.path)
      : [path]
    for (const entry of gone) await rm(entry, { recursive: true, force: true })
  }

  httpRequest(
    url: Url,
    method: string,
    options: UrlRequestOptions | TransferOptions = {},
  ): Promise<UrlResponse> {
    // This calls the imported function, not the method again. That function gets at files through
    // the callbacks below, so their paths pass `allowed` first.
    return httpRequest(url, method, options, {
      readPath: (file) => this.allowed('read', file),
      // The target changes only when the download is complete.
      store: (file, write) =>
        replaceWhenComplete(this.allowed('write', file, 'invalid download path'), write),
      mayAsk: this.mayAsk,
    })
  }

  put(localFile: File, target: File): Promise<void> {
    return putFile(localFile, target)
  }

  /**
   * `checkPath` for operations that can't go on without a path. `refusal` is the message of the
   * error, so that callers can tell which of two paths was wrong.
   */
  private allowed(access: Access, object: Location, refusal = 'Invalid path'): string {
    const path = this.checkPath(access, object)
    if (path === null) throw new Error(refusal)
    return path
  }

  /**
   * The flags decide whether the content survives. A second opening replaces the first writer, but
   * only after it has succeeded, and the position begins at 0 again.
   */
  private async openWriter(file: File, flags: number): Promise<void> {
    const state = this.openFiles.of(file)
    const handle = await open(this.allowed('write', file), flags)
    await state.writer?.handle.close()
    state.writer = { handle, position: 0 }
  }

  /**
   * Lists a folder with each entry directly before what lies below it. Depth 0 gives only the
   * folder's own entries, and 1 adds those of its subfolders. `permanent` leaves out the reserved
   * folders with their content. Symbolic links are not followed, since their entries don't count
   * as directories.
   */
  private async walk(
    folder: string,
    depth: number,
    permanent: boolean,
  ): Promise<{ path: string; isFile: boolean }[]> {
    const entries = await readdir(folder, { withFileTypes: true })
    const visible = entries.filter(
      (entry) => !permanent || !this.places.isReserved(resolve(folder, entry.name)),
    )
    // The subfolders are read at the same time, but `Promise.all` keeps the order of the entries.
    const levels = await Promise.all(
      visible.map(async (entry) => {
        const path = resolve(folder, entry.name)
        const below = entry.isDirectory() && depth > 0 ? await this.walk(path, depth - 1, permanent) : []
        return [{ path, isFile: entry.isFile() }, ...below]
      }),
    )
    return levels.flat()
  }
}

/**
 * Follows symbolic links. Whatever exists and is no regular file counts as a directory, and a
 * failure of `stat` for whatever reason, not only a missing path, gives null.
 */
async function kindOf(path: string): Promise<'file' | 'directory' | null> {
  try {
    const found = await stat(path)
    return found.isFile() ? 'file' : 'directory'
  } catch {
    return null
  }
}

/** Writes a new file beside the target, and replaces the target once it is complete. */
async function replaceWhenComplete(target: string, write: (fresh: string) => Promise<void>): Promise<void> {
  // In the same folder, so that the rename stays on one file system, where it replaces the target
  // in a single step. The random ending keeps simultaneous writes to one target apart.
  const fresh = `${target}.${generateUID36()}`
  try {
    await write(fresh)
    await rename(fresh, target)
  } catch (error) {
    // `force` covers a failure before the new file existed; otherwise the removal would throw and
    // hide the real error.
    await rm(fresh, { force: true })
    throw error
  }
}
