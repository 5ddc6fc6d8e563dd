// The file system that an app of the launcher has on the phone. The phone's plugin can neither write into the middle of a file
// nor, in a browser, read a part of one, so both are done here.

import { Filesystem } from '@capacitor/filesystem'
import { unzipSync } from 'fflate'
import { bufferToBase64, stringToBuffer, toBytes } from '../../common/buffers'
import type { Bytes } from '../../common/buffers'
import { readBlock } from '../../common/readBlock'
import type { ReadableFile } from '../../common/readBlock'
import type { LauncherApp } from '../apps/app'
import { fileAddress } from './addresses'
import { NOT_FOUND } from './errors'
import { isThere, makeFolders, removeFolder } from './folders'
import { contentOf, placeOf, resourceAddress, sizeOf } from './places'
import type { NamedPlace, Place } from './places'

/** The app gives a file an id when it opens it. */
export interface NamedFile extends NamedPlace {
  id?: string
}

interface OpenFile extends ReadableFile {
  place: NamedPlace
  /** While it is written. */
  writePosition?: number
}

export interface FoundFile {
  /** From the app's folder. */
  path: string
  type: 'file' | 'directory'
}

export class AppFiles {
  private readonly open = new Map<string, OpenFile>()
  private ready: Promise<void> | undefined

  constructor(private readonly app: LauncherApp) {}

  async getFilePublicUrl(file: NamedFile): Promise<string> {
    const resource = await resourceAddress(this.app, file)
    if (resource) return resource
    return fileAddress(await this.uri(file))
  }

  /** As the phone's plugins name the file. */
  async uri(file: NamedPlace): Promise<string> {
    return (await Filesystem.stat(await this.place(file))).uri
  }

  /** Creates or empties the file, and leaves it open for writing. */
  async createFile(file: NamedFile): Promise<void> {
    await this.writeWhole(await this.place(file), new Uint8Array())
    this.keepOpen(file, { writePosition: 0 })
  }

  async openFileForAppend(file: NamedFile): Promise<void> {
    this.keepOpen(file, { writePosition: await this.fileLength(file) })
  }

  async openFile(file: NamedFile): Promise<void> {
    this.keepOpen(file, { content: await this.read(file), readPosition: 0 })
  }

  close({ id }: NamedFile): void {
    if (id !== undefined) this.open.delete(id)
  }

  fileExists(file: NamedFile): Promise<boolean> {
    return this.isKind(file, 'file')
  }

  dirExists(directory: NamedPlace): Promise<boolean> {
    return this.isKind(directory, 'directory')
  }

  readBlock(file: NamedFile, length?: number | null, offset?: number | null): Promise<Uint8Array> {
    return readBlock(this.open.get(file.id ?? '') ?? {}, length, offset)
  }

  async readAll(file: NamedFile): Promise<string> {
    return (await this.read(file)).text()
  }

  /** Writes all of the data at the position, or behind what was written last. */
  async write(
    file: NamedFile,
    data: string | Bytes,
    _offset?: number,
    _size?: number,
    position?: number | null,
  ): Promise<void> {
    const state = this.open.get(file.id ?? '')
    if (state?.writePosition === undefined) throw new Error('File not open for write')
    const bytes = typeof data === 'string' ? stringToBuffer(data) : toBytes(data)
    const start = typeof position === 'number' && position >= 0 ? position : state.writePosition
    state.writePosition = start + bytes.length
    const place = await this.place(state.place)
    const length = await sizeOf(place)
    if (start === length) {
      await Filesystem.appendFile({ ...place, data: bufferToBase64(bytes) })
      return
    }
    const whole = new Uint8Array(Math.max(length, start + bytes.length))
    whole.set(new Uint8Array(await (await contentOf(place)).arrayBuffer()))
    whole.set(bytes, start)
    await this.writeWhole(place, whole)
  }

  /** The copy stays in the store of the original. */
  async copyFile(file: NamedPlace, copy: NamedPlace): Promise<void> {
    const [from, to] = [await this.place(file), await this.place({ ...copy, type: file.type })]
    if (from.path === to.path) return
    if (await isThere(to.path, to.directory)) await Filesystem.deleteFile(to)
    await Filesystem.copy({ ...from, from: from.path, to: to.path })
  }

  /** `target`: a file or folder, or only a new name. */
  async renameObject(object: NamedPlace, target: NamedPlace | string): Promise<void> {
    const named = typeof target === 'string' ? this.beside(object, target) : target
    if (named.type !== object.type)
      throw new Error('Unable to move file or directory between different file systems')
    const [from, to] = [await this.place(object), await this.place(named)]
    if (from.path === to.path) return
    const { type } = await Filesystem.stat(from)
    // A file takes the place of another one, but no folder is lost by that.
    if (type === 'file' && (await this.isKind(named, 'file'))) await Filesystem.deleteFile(to)
    await Filesystem.rename({ ...from, from: from.path, to: to.path })
  }

  async fileLength(file: NamedPlace): Promise<number> {
    if (await resourceAddress(this.app, file)) return (await this.read(file)).size
    return sizeOf(await this.place(file))
  }

  async fileDateTime(file: NamedPlace): Promise<Date> {
    return new Date((await Filesystem.stat(await this.place(file))).mtime)
  }

  async deleteFile(file: NamedPlace): Promise<void> {
    await Filesystem.deleteFile(await this.place(file))
  }

  async unzip(archive: NamedPlace, directory: NamedPlace): Promise<void> {
    const content = new Uint8Array(await (await this.read(archive)).arrayBuffer())
    let files: Record<string, Uint8Array>
    try {
      files = unzipSync(content)
    } catch (cause) {
      throw new Error('unknown error', { cause })
    }
    await this.mkDir(directory)
    for (const [path, bytes] of Object.entries(files)) {
      const target = { ...directory, path: `${directory.path}/${path}` }
      // An entry must not lead out of the folder.
      placeOf('', { path })
      if (path.endsWith('/')) await this.mkDir(target)
      else await this.writeWhole(await this.place(target), bytes)
    }
  }

  /** Makes all levels that are missing. */
  async mkDir(directory: NamedPlace): Promise<void> {
    const place = await this.place(directory)
    if (await this.isKind(directory, 'file')) throw new Error('TYPE_MISMATCH_ERR')
    if (!(await isThere(place.path, place.directory))) await Filesystem.mkdir({ ...place, recursive: true })
  }

  async copyDir(source: NamedPlace, target: NamedPlace): Promise<void> {
    const [from, to] = [await this.place(source), await this.place({ ...target, type: source.type })]
    const parent = to.path.replace(/\/[^/]*$/, '')
    if (!(await isThere(parent, to.directory)))
      await Filesystem.mkdir({ ...to, path: parent, recursive: true })
    await Filesystem.copy({ ...from, from: from.path, to: to.path })
  }

  /** What is in the folder and in `depth` levels below it, level by level. */
  async readDirectory(directory: NamedPlace, depth: number | null = 0): Promise<FoundFile[]> {
    const found: FoundFile[] = []
    const base = await this.place({ ...directory, path: '' })
    let folders = [await this.place(directory)]
    for (let level = 0; level <= (depth ?? 0) && folders.length > 0; level++) {
      const below: Place[] = []
      for (const folder of folders)
        for (const { name, type } of (await Filesystem.readdir(folder)).files) {
          const path = `${folder.path}/${name}`
          found.push({ path: path.slice(base.path.length + 1), type })
          if (type === 'directory') below.push({ ...folder, path })
        }
      folders = below
    }
    return found
  }

  /** The app's own folder is only emptied. */
  async removeDirRecursive(directory: NamedPlace): Promise<void> {
    const place = await this.place(directory)
    await removeFolder(place.path, place.directory)
    this.ready = undefined
  }

  /** The content of a file, also of one that came with the app. */
  async read(file: NamedPlace): Promise<Blob> {
    const resource = await resourceAddress(this.app, file)
    if (!resource) return contentOf(await this.place(file))
    const answer = await fetch(resource)
    if (!answer.ok) throw new Error(NOT_FOUND)
    return answer.blob()
  }

  async store(file: NamedPlace, bytes: Uint8Array): Promise<void> {
    await this.writeWhole(await this.place(file), bytes)
  }

  private async place(named: NamedPlace): Promise<Place> {
    const place = placeOf(this.app.name, named)
    await (this.ready ??= makeFolders(this.app.name))
    return place
  }

  private async isKind(named: NamedPlace, kind: string): Promise<boolean> {
    try {
      if (await resourceAddress(this.app, named)) return kind === 'file' && (await this.read(named)).size >= 0
      return (await Filesystem.stat(await this.place(named))).type === kind
    } catch {
      return false
    }
  }

  private async writeWhole(place: Place, bytes: Uint8Array): Promise<void> {
    await Filesystem.writeFile({ ...place, data: bufferToBase64(bytes), recursive: true })
  }

  private keepOpen({ id = '', path, type }: NamedFile, state: Partial<OpenFile>): void {
    this.open.set(id, { ...this.open.get(id), place: { path, type }, ...state })
  }

  private beside({ path, type }: NamedPlace, name: string): NamedPlace {
    return { path: path.replace(/[^/]*$/, () => name), type }
  }
}
