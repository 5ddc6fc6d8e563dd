// Files in the browser's database, for browsers without a file system of their own. Each file and folder is an entry
// under its path.

import { folderOf } from '../location'
import type { EntryStore, StoredEntry } from './entryStore'
import type { StorageName } from './sandboxedStore'

/**
 * The tree exists only in the paths: "docs/a.txt" lies in "docs" because of its name, and no entry
 * lists its children.
 */
interface Entry {
  readonly path: string
  /** Missing for a folder. Private windows of Safari keep no blobs. Former versions have stored some. */
  readonly content?: ArrayBuffer | Blob
  readonly lastModified: number
}

const ENTRIES = 'entries'

/**
 * Checks run in short transactions of their own, before the one that changes something. A method
 * that changes entries waits until its transaction is complete.
 */
export class IndexedStore implements EntryStore {
  private constructor(private readonly database: IDBDatabase) {}

  static async open(name: StorageName): Promise<IndexedStore> {
    const request = indexedDB.open(`app files ${name}`, 1)
    // This fires only when the database is new, and before the request succeeds, so the entries'
    // store exists by the time an instance gets the database.
    request.addEventListener('upgradeneeded', () =>
      request.result.createObjectStore(ENTRIES, { keyPath: 'path' }),
    )
    return new IndexedStore(await answerOf(request))
  }

  async kind(path: string): Promise<'file' | 'directory' | null> {
    // The root has no entry of its own, yet it always counts as a folder.
    if (path === '') return 'directory'
    const entry = await this.find(path)
    // An empty file holds an ArrayBuffer of length 0, which is still truthy, so it isn't taken for
    // a folder.
    return entry ? (entry.content ? 'file' : 'directory') : null
  }

  async read(path: string): Promise<Blob & { readonly lastModified: number }> {
    const entry = await this.find(path)
    if (!entry?.content) throw new Error(`There is no file ${path}`)
    return Object.assign(new Blob([entry.content]), { lastModified: entry.lastModified })
  }

  async create(path: string): Promise<void> {
    await this.mustHaveFolder(path)
    await this.mustBeNo('directory', path)
    await this.put({ path, content: new ArrayBuffer(), lastModified: Date.now() })
  }

  async write(path: string, data: Blob, position: number): Promise<void> {
    const old = await this.read(path)
    // Zeros fill the space when writing starts behind the end: 2 bytes at position 5 of a 3-byte
    // file give 3 old bytes, 2 zeros and the 2 new ones. Within a file the gap is empty, and the
    // bytes behind the new data stay.
    const gap = new Uint8Array(Math.max(0, position - old.size))
    const parts = [old.slice(0, position), gap, data, old.slice(position + data.size)]
    // The whole content is stored anew, so many small writes to a large file cost far more than
    // one. The buffer is ready before put opens its transaction, which would end during such a
    // wait.
    await this.put({ path, content: await new Blob(parts).arrayBuffer(), lastModified: Date.now() })
  }

  async createFolder(path: string): Promise<void> {
    await this.mustHaveFolder(path)
    await this.mustBeNo('file', path)
    if (!(await this.kind(path))) await this.put({ path, lastModified: Date.now() })
  }

  async list(path: string): Promise<StoredEntry[]> {
    if ((await this.kind(path)) !== 'directory') throw new Error(`There is no folder ${path}`)
    const folder = path && `${path}/`
    // For the root, null fetches all entries. The range also brings what lies deeper, such as
    // "docs/sub/b.txt" for "docs", and the filter keeps direct children only.
    const below = await answerOf(this.entries('readonly').getAll(folder ? inside(folder) : null))
    return (below as Entry[])
      .filter((entry) => folderOf(entry.path) === folder)
      .map((entry) => ({ path: entry.path, isFile: entry.content !== undefined }))
  }

  async move(path: string, target: string): Promise<void> {
    await this.copy(path, target, true)
  }

  /** A folder takes all that it holds along. All of it arrives or nothing. */
  async copy(path: string, target: string, isMove = false): Promise<void> {
    // The "/" matters: "docs" can't go to "docs/inner", but it can go to "docs2".
    if (target.startsWith(`${path}/`)) throw new Error(`${path} can't be put into itself`)
    await this.mustHaveFolder(target)
    const entry = await this.find(path)
    if (!entry) throw new Error(`There is no ${path}`)
    await this.mustBeNo(entry.content ? 'directory' : 'file', target)
    // Reading and changing share one transaction, which ends by itself when no request is pending.
    // Nothing but its own requests may be awaited until the last put.
    const entries = this.entries('readwrite')
    const below = (await answerOf(entries.getAll(inside(`${path}/`)))) as Entry[]
    for (const moved of [entry, ...below]) {
      // Deleting comes first, so moving an entry to its own path keeps it; the other order would
      // lose it.
      if (isMove) entries.delete(moved.path)
      // Moving "docs" to "old" cuts 4 characters from "docs/a.txt" and stores it as "old/a.txt".
      entries.put({ ...moved, path: target + moved.path.slice(path.length) })
    }
    await ended(entries.transaction)
  }

  async remove(path: string): Promise<void> {
    if ((await this.kind(path)) !== 'file') throw new Error(`There is no file ${path}`)
    await this.delete(path)
  }

  async removeFolder(path: string): Promise<void> {
    const entries = this.entries('readwrite')
    // The folder's own key has no "/" at its end and lies outside the range below, so it is
    // deleted apart. Deleting a missing key is no error, so a missing folder passes.
    entries.delete(path)
    entries.delete(inside(`${path}/`))
    await ended(entries.transaction)
  }

  private entries(mode: IDBTransactionMode): IDBObjectStore {
    return this.database.transaction(ENTRIES, mode).objectStore(ENTRIES)
  }

  private async find(path: string): Promise<Entry | undefined> {
    return (await answerOf(this.entries('readonly').get(path))) as Entry | undefined
  }

  private async put(entry: Entry): Promise<void> {
    const entries = this.entries('readwrite')
    entries.put(entry)
    await ended(entries.transaction)
  }

  private async delete(path: string): Promise<void> {
    const entries = this.entries('readwrite')
    entries.delete(path)
    await ended(entries.transaction)
  }

  private async mustHaveFolder(path: string): Promise<void> {
    // The folder comes with a "/" at its end, which is cut off to match the stored key. At the top
    // it is empty, and kind takes that for the root.
    const folder = folderOf(path).slice(0, -1)
    if ((await this.kind(folder)) !== 'directory') throw new Error(`There is no folder ${folder}`)
  }

  /** A file can't take the place of a folder, which would lose its files, nor a folder that of a file. */
  private async mustBeNo(kind: 'file' | 'directory', path: string): Promise<void> {
    if ((await this.kind(path)) === kind) throw new Error(`${path} is a ${kind}`)
  }
}

/** All paths that begin like this. */
function inside(folder: string): IDBKeyRange {
  // Keys compare by their UTF-16 units, of which FFFF is the highest. "docs/" thus covers
  // "docs/a.txt", but neither "docs" nor "docs2/a.txt".
  return IDBKeyRange.bound(folder, `${folder}\uFFFF`)
}

function answerOf<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((done, failed) => {
    request.addEventListener('success', () => done(request.result))
    request.addEventListener('error', () => failed(request.error))
  })
}

/** Only now it is stored. */
function ended(transaction: IDBTransaction): Promise<void> {
  return new Promise((done, failed) => {
    transaction.addEventListener('complete', () => done())
    for (const end of ['abort', 'error']) transaction.addEventListener(end, () => failed(transaction.error))
  })
}
