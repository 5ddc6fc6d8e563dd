// The page's own storage as a file system, for an app that runs outside the native shell.

import { toBytes } from '../../../common/buffers'
import { generateUID36 } from '../../../common/ids'
import { readBlock } from '../../../common/readBlock'
import type { ReadableFile } from '../../../common/readBlock'
import type { Directory } from '../directory'
import { selectedBytes } from '../driver'
import type { FileDriver, FoundEntry, WriteData } from '../driver'
import type { File } from '../file'
import type { TransferOptions, UrlRequestOptions, UrlResponse } from '../http/types'
import { folderOf, internalType, resourcePath, unpackedPath } from '../location'
import type { Location } from '../location'
import { OpenFiles } from '../openFiles'
import type { Url } from '../url'
import type { EntryStore, StoredEntry } from './entryStore'
import { forgetEndedPages } from './endedPages'
import { IndexedStore } from './indexedStore'
import { httpRequest } from './request'
import { SandboxedStore } from './sandboxedStore'
import type { StorageName } from './sandboxedStore'
import { decoderFor, readLines } from './readLines'
import { unzipped, zipped } from './zip'

/** Milliseconds in which a window or a download must have read its file. */
const OPENING_TIME = 60_000
/** What a browser must know to show a file instead of saving it. */
const TYPES: ReadonlyMap<string, string> = new Map([
  ['pdf', 'application/pdf'],
  ['txt', 'text/plain;charset=utf-8'],
  ['csv', 'text/csv;charset=utf-8'],
  ['json', 'application/json'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
])

/**
 * Opens a storage by its name. The constructor takes such a function as its second parameter, so a
 * caller can supply another kind of store than the two that are chosen by default.
 */
export type StoreOpener = (name: StorageName) => Promise<EntryStore>

/**
 * Most operations pick a store by the type of the file through store(), turn the path into a
 * storage path and pass the work on. The driver itself keeps the open state: a reader holds the
 * content and a read position, a writer the byte at which the next write begins. openFile sets the
 * reader for read() and readLine(); createFile and openFileForAppend set the writer that write()
 * moves on. Operations on whole files, such as readAll, fill and copyFile, don't need an open
 * file.
 */
export class LocalDriver implements FileDriver {
  readonly name = 'localdriver'
  /**
   * Holds the promises and not the finished stores, so operations that start at the same time
   * share one opening.
   */
  private readonly stores = new Map<StorageName, Promise<EntryStore>>()
  /** What is read is the content of the moment when the file was opened. */
  private readonly openFiles = new OpenFiles<ReadableFile, { position: number }>()

  /** Only Chromium has files with addresses of their own. */
  constructor(
    private readonly hasAddresses = SandboxedStore.isHere(),
    private readonly openStore: StoreOpener = (name) =>
      hasAddresses ? SandboxedStore.open(name) : IndexedStore.open(name),
  ) {}

  getFilePublicUrl({ type, path }: File): string | null {
    // Resources belong to the page, so they have an address in every browser, resolved against the
    // page's base address.
    if (type === internalType.resource) return new URL(resourcePath(path), document.baseURI).href
    if (!this.hasAddresses) return null
    // The segments are encoded one by one so that the slashes between them stay: 'my docs/a#b.txt'
    // becomes 'my%20docs/a%23b.txt'.
    const encoded = path.split('/').map(encodeURIComponent).join('/')
    return `filesystem:${globalThis.location.origin}/${storageName(type)}/${encoded}`
  }

  /** The address shows the file as it is now. Empty files get theirs when something has been written. */
  async askFilePublicUrl(file: File): Promise<string | null> {
    const content = await this.contentOf(file)
    return content.size > 0 ? URL.createObjectURL(content) : null
  }

  async addressToOpen(file: File): Promise<string> {
    const content = await this.contentOf(file)
    // An extension that isn't listed gets the general binary type, which browsers save instead of
    // showing. The keys are in lower case, so 'PDF' has to become 'pdf' before the lookup.
    const type = TYPES.get(file.extension().toLowerCase()) ?? 'application/octet-stream'
    // The browser goes by the type of the Blob behind the address, so the content is wrapped in a
    // new one that has the right type.
    const address = URL.createObjectURL(new Blob([content], { type }))
    // An object address keeps its content alive until it is revoked. Revoking it at once could
    // come before the new window or the download has read it.
    setTimeout(() => URL.revokeObjectURL(address), OPENING_TIME)
    return address
  }

  getFileFullPath(): null {
    return null
  }

  tempFileName(): string {
    return generateUID36()
  }

  async createFile(file: File): Promise<void> {
    await (await this.store(file)).create(storagePath(file))
    this.openFiles.of(file).writer = { position: 0 }
  }

  async openFile(file: File): Promise<void> {
    const content = await this.contentOf(file)
    this.openFiles.of(file).reader = { content, readPosition: 0 }
  }

  /**
   * Takes the present length as the position of the next write: a file of 120 bytes is continued
   * at byte 120. The length has to be read first, so a file that can't be read gets no writer.
   */
  async openFileForAppend(file: File): Promise<void> {
    const position = await this.fileLength(file)
    this.openFiles.of(file).writer = { position }
  }

  async close(file: File): Promise<void> {
    // The read position is left behind here; only the content is carried over into the new reader.
    const { reader } = this.openFiles.close(file)
    // Its lines can still be read.
    if (reader) this.openFiles.of(file).reader = { content: reader.content }
  }

  fileExists(file: File): Promise<boolean> {
    if (file.type !== internalType.resource) return this.isThere(file, 'file')
    // No store knows about resources, so the only test is to load one. A failed request and an
    // answer with an error status both count as missing.
    return this.contentOf(file).then(
      () => true,
      () => false,
    )
  }

  readLine(file: File, onLine: (line: string) => void): Promise<void> {
    return this.openFiles.readLine(file, ({ content }) => readLines(content!, file.encoding), onLine)
  }

  break(file: File): void {
    this.openFiles.break(file)
  }

  async read(file: File, length?: number | null, offset?: number | null): Promise<Uint8Array> {
    // Without a reader an empty object is passed on, and readBlock decides what that means.
    return readBlock(this.openFiles.of(file).reader ?? {}, length, offset)
  }

  async readAll(file: File): Promise<string> {
    const content = await this.contentOf(file)
    // The whole content is decoded in one go, so a character of several bytes can't be cut in two.
    return decoderFor(file.encoding).decode(await content.arrayBuffer())
  }

  /**
   * Writes at the writer's position and moves it on by the bytes written. The offset and size
   * select a part of binary data only; a text is written whole. Calls for the same file should be
   * awaited one after the other, since the position moves only after the store has finished.
   */
  async write(
    file: File,
    data: WriteData,
    offset?: number,
    size?: number,
    position?: number | null,
  ): Promise<void> {
    const writer = this.openFiles.writerOf(file)
    // A missing, null or negative position means that writing goes on where the last write ended.
    if (typeof position === 'number' && position >= 0) writer.position = position
    const blob = new Blob([
      typeof data === 'string' ? data : selectedBytes(toBytes(data), offset, size).slice(),
    ])
    await (await this.store(file)).write(storagePath(file), blob, writer.position)
    // The size of the Blob counts bytes and not characters, as a text is stored in UTF-8. From
    // position 10, 'né' takes 3 bytes and leaves the writer at 13.
    writer.position += blob.size
  }

  async fill(file: File, content: Blob): Promise<void> {
    await this.writeWhole(await this.store(file), file, content)
  }

  async copyFile(file: File, newFile: File): Promise<void> {
    await (await this.store(file)).copy(storagePath(file), storagePath(newFile))
  }

  async renameObject(object: File | Directory, target: File | Directory): Promise<void> {
    if (object.type !== target.type) {
      throw new Error('Unable to move file or directory between different file systems')
    }
    // Paths that differ only in extra slashes, such as 'a//b' and 'a/b', name the same entry, so
    // there is nothing to move.
    if (storagePath(object) === storagePath(target)) return
    await (await this.store(object)).move(storagePath(object), storagePath(target))
  }

  async fileLength(file: File): Promise<number> {
    return (await this.contentOf(file)).size
  }

  async fileDateTime(file: File): Promise<Date> {
    return new Date((await (await this.store(file)).read(storagePath(file))).lastModified)
  }

  async deleteFile(file: File): Promise<void> {
    await (await this.store(file)).remove(storagePath(file))
  }

  async zipFile(file: File, zipFile: File): Promise<void> {
    const store = await this.store(file)
    const content = await store.read(storagePath(file))
    // The archive is complete in memory before writeWhole creates its file, so a failure while
    // packing leaves an existing archive as it was.
    await this.writeWhole(store, zipFile, await zipped([[file.path, content]]))
  }

  async unzip(file: File, directory: Directory): Promise<void> {
    const store = await this.store(file)
    const entries = await unzipped(await store.read(storagePath(file)))
    // Makes the target folder even when the archive has no entries.
    await this.createFolders(store, storagePath(directory))
    for (const [name, content] of entries) {
      const path = unpackedPath(storagePath(directory), name)
      const folder = name.endsWith('/')
      // A name that ends with a slash stands for a folder. For a file the folders above it are
      // made first, since an archive may hold 'a/b.txt' without an entry for 'a/'.
      await this.createFolders(store, folder ? path : folderOf(path))
      if (folder) continue
      await store.create(path)
      if (content.length > 0) await store.write(path, new Blob([content]), 0)
    }
  }

  async mkDir(directory: Directory): Promise<void> {
    await this.createFolders(await this.store(directory), storagePath(directory))
  }

  dirExists(directory: Directory): Promise<boolean> {
    return this.isThere(directory, 'directory')
  }

  async copyDir(source: Directory, target: Directory): Promise<void> {
    const store = await this.store(source)
    const parent = folderOf(storagePath(target)).replace(/\/$/, '')
    // Only the folder directly above the target is created here, and nothing is created for a
    // target at the top level.
    if (parent !== '') await store.createFolder(parent)
    await store.copy(storagePath(source), storagePath(target))
  }

  async readDirectory(directory: Directory, depth: number): Promise<FoundEntry[]> {
    return this.walk(await this.store(directory), storagePath(directory), depth)
  }

  async zipDirectory(directory: Directory, zipFile: File): Promise<void> {
    const store = await this.store(directory)
    const found = await this.walk(store, storagePath(directory), Number.POSITIVE_INFINITY)
    const entries: [string, Blob | null][] = []
    for (const { path, isFile } of found) {
      // The archive may lie in the folder that is being packed. An older one at that path is left
      // out, or each run would pack the result of the last. Folders get a closing slash, by which
      // unzip() recognises them.
      if (path !== storagePath(zipFile))
        entries.push(isFile ? [path, await store.read(path)] : [`${path}/`, null])
    }
    await this.writeWhole(store, zipFile, await zipped(entries))
  }

  async removeDirRecursive(directory: Directory): Promise<void> {
    const store = await this.store(directory)
    const path = storagePath(directory)
    // A missing folder, or a file at this path, ends the call without an error.
    if ((await store.kind(path)) !== 'directory') return
    // The storage itself stays.
    await (path === '' ? emptyFolder(store, path) : store.removeFolder(path))
  }

  httpRequest(
    url: Url,
    method: string,
    options: UrlRequestOptions | TransferOptions = {},
  ): Promise<UrlResponse> {
    // Reading goes through contentOf(), so a resource can be uploaded too. A download replaces the
    // whole content of its file.
    return httpRequest(url, method, options, {
      read: (file) => this.contentOf(file),
      write: async (file, content) => this.writeWhole(await this.store(file), file, content),
    })
  }

  put(): Promise<void> {
    return Promise.reject(new Error('Method not supported'))
  }

  /** Resources aren't stored here: the page loads them. */
  private async contentOf(file: File): Promise<Blob> {
    if (file.type !== internalType.resource) return (await this.store(file)).read(storagePath(file))
    const answer = await fetch(this.getFilePublicUrl(file)!)
    // fetch() also succeeds for answers such as 404, so the status has to be checked. fileExists()
    // relies on this error.
    if (!answer.ok) throw new Error(`There is no resource ${file.path}`)
    return answer.blob()
  }

  /**
   * Gives the store for a type and opens it on first use. The promise is put into the map before
   * anything is awaited, so a second call finds it even while the storage is still opening.
   */
  private store({ type }: Location): Promise<EntryStore> {
    const name = storageName(type)
    const opened = this.stores.get(name)
    if (opened) return opened
    const opening = name === 'temporary' ? this.openTemporary() : this.openStore(name)
    this.stores.set(name, opening)
    // When the browser refuses the storage, the next operation asks again.
    opening.catch(() => this.stores.delete(name))
    return opening
  }

  private async openTemporary(): Promise<EntryStore> {
    const store = await this.openStore('temporary')
    // The callback clears the whole temporary storage; forgetEndedPages decides whether to call
    // it. It is awaited before the store is handed out, so no operation of this driver can write a
    // file that the clearing would then remove.
    await forgetEndedPages(() => emptyFolder(store, ''))
    return store
  }

  /**
   * Errors count as "not there", including a storage that can't be opened. An entry of the other
   * kind gives false as well.
   */
  private async isThere(object: File | Directory, kind: 'file' | 'directory'): Promise<boolean> {
    try {
      return (await (await this.store(object)).kind(storagePath(object))) === kind
    } catch {
      return false
    }
  }

  /**
   * Replaces the content of a file. It has to be created anew first, because a write alone can
   * leave the end of the old content: 3 bytes over 10 would keep the last 7. Empty content needs
   * no write after that.
   */
  private async writeWhole(store: EntryStore, file: File, content: Blob): Promise<void> {
    await store.create(storagePath(file))
    if (content.size > 0) await store.write(storagePath(file), content, 0)
  }

  /**
   * Creates a folder and those above it, from the top down, because a store may refuse a folder
   * whose parent is missing. For 'a/b/c' it asks for 'a', 'a/b' and 'a/b/c'; for the root it does
   * nothing.
   */
  private async createFolders(store: EntryStore, path: string): Promise<void> {
    const names = path.split('/').filter((name) => name !== '')
    for (let level = 1; level <= names.length; level++)
      await store.createFolder(names.slice(0, level).join('/'))
  }

  /**
   * Lists a folder and, down to the given depth, its subfolders. Depth 0 gives only the direct
   * entries, depth 1 also those of the direct subfolders, and an infinite depth the whole tree.
   * The entries of a folder come before those of the folders below it.
   */
  private async walk(store: EntryStore, path: string, depth: number): Promise<StoredEntry[]> {
    const found = await store.list(path)
    if (depth <= 0) return found
    const folders = found.filter((entry) => !entry.isFile)
    const below = await Promise.all(folders.map((folder) => this.walk(store, folder.path, depth - 1)))
    return [...found, ...below.flat()]
  }
}

/**
 * Removes what is in the folder but not the folder itself. The list is complete before the first
 * entry is removed, so removing can't disturb the listing.
 */
async function emptyFolder(store: EntryStore, path: string): Promise<void> {
  for (const entry of await store.list(path))
    await (entry.isFile ? store.remove(entry.path) : store.removeFolder(entry.path))
}

/** All types except the temporary one share a storage and its root. */
function storageName(type: Location['type']): StorageName {
  return type === internalType.temp ? 'temporary' : 'persistent'
}

/** Doubled slashes count as one, as elsewhere. */
function storagePath({ path }: Location): string {
  // Leading and closing slashes go too: '/a//b/' becomes 'a/b', and the root becomes the empty
  // string.
  return path.split('/').filter(Boolean).join('/')
}
