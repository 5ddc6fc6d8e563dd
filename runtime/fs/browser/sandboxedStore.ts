// Chromium's sandboxed file system: a persistent and a temporary storage, each with a tree of its own.

import { folderOf, lastSegment } from '../location'
import type { EntryStore, StoredEntry } from './entryStore'

export type StorageName = 'persistent' | 'temporary'

/**
 * The bytes to ask for, 52,428,800 in all. For the persistent storage the browser may grant
 * another number.
 */
const QUOTA = 50 * 1024 * 1024
/**
 * The numbers that webkitRequestFileSystem takes for its two kinds of storage.
 */
const STORAGE_CODES: Readonly<Record<StorageName, number>> = { temporary: 0, persistent: 1 }

// Parts of this interface that today's type definitions lack.
interface WritableFileEntry extends FileSystemFileEntry {
  createWriter(done: (writer: FileWriter) => void, fail: (error: DOMException) => void): void
}

/**
 * Only the members that write() needs. The results arrive as events, and the error stays null when
 * all went well.
 */
interface FileWriter extends EventTarget {
  readonly error: DOMException | null
  seek(position: number): void
  write(data: Blob): void
}

interface MovableEntry extends FileSystemEntry {
  moveTo(parent: FileSystemEntry, name: string, done: () => void, fail: (error: DOMException) => void): void
  copyTo(parent: FileSystemEntry, name: string, done: () => void, fail: (error: DOMException) => void): void
  remove(done: () => void, fail: (error: DOMException) => void): void
  removeRecursively(done: () => void, fail: (error: DOMException) => void): void
}

/**
 * Both entries are optional because other browsers lack them; open() checks before it uses them.
 */
interface SandboxedWindow {
  webkitRequestFileSystem?(
    type: number,
    size: number,
    done: (fileSystem: FileSystem) => void,
    fail: (error: DOMException) => void,
  ): void
  navigator: {
    webkitPersistentStorage?: {
      requestQuota(size: number, done: (granted: number) => void, fail: (error: DOMException) => void): void
    }
  }
}

/**
 * Wraps the callback interface of the browser in promises. Paths have no leading slash, and the
 * empty path is the root. Methods look up the entry anew on each call and keep none, so the root
 * is the only state.
 */
export class SandboxedStore implements EntryStore {
  private constructor(private readonly root: FileSystemDirectoryEntry) {}

  static isHere(): boolean {
    return 'webkitRequestFileSystem' in globalThis
  }

  static async open(name: StorageName): Promise<SandboxedStore> {
    const page = globalThis as unknown as SandboxedWindow
    // The function must be called on the window, and taking it out of the object would lose that,
    // hence the bind.
    const request = page.webkitRequestFileSystem?.bind(page)
    if (!request) throw new Error('This browser has no file storage for the app')
    const quota = page.navigator.webkitPersistentStorage
    // The persistent storage needs a quota before it can be opened, and the size granted is what
    // the file system is then requested with. The temporary one needs no such request.
    const granted =
      name === 'persistent' && quota
        ? await called<number>((done, fail) => quota.requestQuota(QUOTA, done, fail))
        : QUOTA
    const fileSystem = await called<FileSystem>((done, fail) =>
      request(STORAGE_CODES[name], granted, done, fail),
    )
    return new SandboxedStore(fileSystem.root)
  }

  /**
   * Tries the path as a file first and then as a folder, since the browser has no call that
   * answers this directly. The lookup of a file fails for a folder. When both fail, for whatever
   * reason, the answer is null.
   */
  async kind(path: string): Promise<'file' | 'directory' | null> {
    if (path === '') return 'directory'
    try {
      await this.fileEntry(path)
      return 'file'
    } catch {
      return this.folderEntry(path).then(
        () => 'directory' as const,
        () => null,
      )
    }
  }

  async read(path: string): Promise<File> {
    const entry = await this.fileEntry(path)
    return called<File>((done, fail) => entry.file(done, fail))
  }

  async create(path: string): Promise<void> {
    // A writer keeps the old content, so the file is removed first.
    if ((await this.kind(path)) === 'file') await this.remove(path)
    // Only the file itself is created. The folder that holds it must exist already, or the call
    // rejects.
    await this.fileEntry(path, true)
  }

  /**
   * Overwrites from the given byte on and leaves what lies behind the new data. The file must
   * exist, because the entry is looked up without creating it.
   */
  async write(path: string, data: Blob, position: number): Promise<void> {
    const entry = await this.fileEntry(path)
    const writer = await called<FileWriter>((done, fail) => entry.createWriter(done, fail))
    await new Promise<void>((resolve, reject) => {
      // The writeend event follows both success and failure, so the writer's error tells which it
      // was.
      writer.addEventListener('writeend', () => (writer.error ? reject(writer.error) : resolve()))
      // A new writer stands at byte 0, so the position has to be set before the write.
      writer.seek(position)
      writer.write(data)
    })
  }

  /**
   * An existing folder is no error. The one above must exist, so deeper paths have to be created
   * level by level.
   */
  async createFolder(path: string): Promise<void> {
    await this.folderEntry(path, true)
  }

  async list(path: string): Promise<StoredEntry[]> {
    const reader = (await this.folderEntry(path)).createReader()
    const entries: StoredEntry[] = []
    // The reader hands out entries in portions; an empty one is the end.
    for (;;) {
      const portion = await called<FileSystemEntry[]>((done, fail) => reader.readEntries(done, fail))
      if (portion.length === 0) return entries
      // The browser's full paths begin with a slash, and paths in this store don't: '/a/b.txt'
      // becomes 'a/b.txt'. Only direct entries are listed.
      entries.push(...portion.map((entry) => ({ path: entry.fullPath.slice(1), isFile: entry.isFile })))
    }
  }

  async move(path: string, target: string): Promise<void> {
    const [entry, folder] = await this.entryAndFolder(path, target)
    await called<void>((done, fail) => entry.moveTo(folder, lastSegment(target), done, fail))
  }

  async copy(path: string, target: string): Promise<void> {
    const [entry, folder] = await this.entryAndFolder(path, target)
    await called<void>((done, fail) => entry.copyTo(folder, lastSegment(target), done, fail))
  }

  async remove(path: string): Promise<void> {
    const entry = movable(await this.fileEntry(path))
    await called<void>((done, fail) => entry.remove(done, fail))
  }

  /**
   * Removes the folder with all that is in it. The browser refuses this for the root, which has to
   * be emptied entry by entry instead.
   */
  async removeFolder(path: string): Promise<void> {
    const entry = movable(await this.folderEntry(path))
    await called<void>((done, fail) => entry.removeRecursively(done, fail))
  }

  /**
   * Rejects when the path is missing, unless it is to be created. With create set, an existing
   * file is returned with its content untouched.
   */
  private fileEntry(path: string, create = false): Promise<WritableFileEntry> {
    return called((done, fail) =>
      this.root.getFile(path, { create }, (entry) => done(entry as WritableFileEntry), fail),
    )
  }

  private folderEntry(path: string, create = false): Promise<FileSystemDirectoryEntry> {
    // The root is already at hand and needs no lookup.
    if (path === '') return Promise.resolve(this.root)
    return called((done, fail) =>
      this.root.getDirectory(path, { create }, (entry) => done(entry as FileSystemDirectoryEntry), fail),
    )
  }

  /**
   * Finds what moveTo and copyTo need: the entry itself and the folder that will hold it. That
   * folder isn't created, so a missing one rejects before anything is changed.
   */
  private async entryAndFolder(
    path: string,
    target: string,
  ): Promise<[MovableEntry, FileSystemDirectoryEntry]> {
    // Slashes at both ends are cut off, so a target at the top level gives the empty path and with
    // it the root.
    const folder = await this.folderEntry(folderOf(target).replace(/^\/|\/$/g, ''))
    const entry =
      (await this.kind(path)) === 'directory' ? await this.folderEntry(path) : await this.fileEntry(path)
    return [movable(entry), folder]
  }
}

/**
 * Changes only the type for the compiler; nothing is checked or converted at run time.
 */
function movable(entry: FileSystemEntry): MovableEntry {
  return entry as MovableEntry
}

/**
 * Turns a call with two callbacks into a promise. An exception thrown by the call itself also
 * becomes a rejection.
 */
function called<T>(
  call: (done: (value: T) => void, fail: (error: DOMException) => void) => void,
): Promise<T> {
  return new Promise<T>((resolve, reject) => call(resolve, reject))
}
