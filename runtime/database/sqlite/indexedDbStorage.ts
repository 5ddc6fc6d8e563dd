// Keeps the phone's databases in the browser's own store, for all tabs of the app. A database stands there in pieces, of
// which each commit only writes those that have changed: the whole of a large one would be felt while scrolling.

import type { DatabaseStorage, StoredDatabase } from '../../../common/sqlite/sqlJsEngine'

const STORE = 'databases'
/** Bytes of a piece. */
const PIECE = 65_536
/** Milliseconds that a statement waits for another transaction of its own tab. */
const TURN_TIMEOUT = 30_000

export class IndexedDbStorage implements DatabaseStorage {
  private opening: Promise<IDBDatabase> | undefined
  /** What this tab has read or written last. */
  private readonly known = new Map<string, StoredDatabase>()

  takeTurn(name: string): Promise<() => void> {
    return new Promise((resolve, reject) => {
      // Browsers give no locks to pages at insecure addresses. The tab that writes second is refused there.
      if (!('locks' in navigator)) return resolve(() => {})
      const signal = AbortSignal.timeout(TURN_TIMEOUT)
      navigator.locks
        .request(`sqlite ${name}`, { signal }, () => new Promise<void>((endTurn) => resolve(endTurn)))
        .catch((error: unknown) => reject(signal.aborted ? new Error('Deadlock timeout') : error))
    })
  }

  async version(name: string): Promise<number> {
    return readVersion(await this.store('readonly'), name)
  }

  async read(name: string): Promise<StoredDatabase> {
    const store = await this.store('readonly')
    const [version, whole, pieces] = await Promise.all([
      readVersion(store, name),
      answer<unknown>(store.get(name)),
      answer<Uint8Array[]>(store.getAll(piecesFrom(name, 0))),
    ])
    // Older versions of the app have stored databases as a whole.
    const bytes = whole instanceof Uint8Array ? whole : pieces.length > 0 ? joined(pieces) : null
    const stored = { version, bytes }
    if (!(whole instanceof Uint8Array)) this.known.set(name, stored)
    return stored
  }

  async write(name: string, bytes: Uint8Array, previous: number): Promise<number> {
    const known = this.known.get(name)
    const changed = changedPieces(bytes, known?.version === previous ? known.bytes : null)
    const store = await this.store('readwrite')
    if ((await readVersion(store, name)) !== previous)
      throw new Error(`Another tab has changed the database ${name} meanwhile`)
    store.delete(piecesFrom(name, Math.ceil(bytes.length / PIECE)))
    for (const piece of changed) store.put(bytes.slice(piece * PIECE, (piece + 1) * PIECE), [name, piece])
    // When the user has cleared the site's data, another tab may begin anew. It must not come to a number that this one
    // knows.
    const version = Math.max(previous + 1, Date.now())
    store.put(version, [name, VERSION])
    store.delete(name)
    // This is no number, so a tab with an older version of the app can't write any more.
    store.put('in pieces', formerVersion(name))
    await new Promise((resolve, reject) => {
      store.transaction.oncomplete = resolve
      store.transaction.onabort = () =>
        reject(store.transaction.error ?? new Error('The store refused the data'))
    })
    this.known.set(name, { version, bytes })
    return version
  }

  private async store(mode: IDBTransactionMode): Promise<IDBObjectStore> {
    this.opening ??= this.openDatabase()
    const database = await this.opening.catch((error: unknown) => {
      this.opening = undefined
      throw error
    })
    // What somebody was told is saved must still be there when the battery goes a moment later.
    return database.transaction(STORE, mode, { durability: 'strict' }).objectStore(STORE)
  }

  private async openDatabase(): Promise<IDBDatabase> {
    const request = indexedDB.open('sqlite')
    request.onupgradeneeded = () => request.result.createObjectStore(STORE)
    const database = await answer(request)
    // The browser closes the database when the user clears the site's data.
    database.onclose = () => (this.opening = undefined)
    return database
  }
}

function piecesFrom(name: string, first: number): IDBKeyRange {
  return IDBKeyRange.bound([name, first], [name, Infinity])
}

function joined(pieces: readonly Uint8Array[]): Uint8Array {
  const bytes = new Uint8Array(pieces.reduce((sum, piece) => sum + piece.length, 0))
  for (const [i, piece] of pieces.entries()) bytes.set(piece, i * PIECE)
  return bytes
}

/** The numbers of the pieces that differ from the stored ones. */
function changedPieces(bytes: Uint8Array, stored: Uint8Array | null): number[] {
  const all = Array.from({ length: Math.ceil(bytes.length / PIECE) }, (_, i) => i)
  if (!stored) return all
  const [now, before] = [words(bytes), words(stored)]
  const size = PIECE / now.BYTES_PER_ELEMENT
  return all.filter((piece) => {
    const end = Math.min((piece + 1) * size, now.length)
    for (let i = piece * size; i < end; i++) if (now[i] !== before[i]) return true
    return false
  })
}

/** Databases consist of whole pages, so no byte is left over. */
function words({ buffer, byteOffset, byteLength }: Uint8Array): Int32Array {
  return new Int32Array(buffer, byteOffset, byteLength / Int32Array.BYTES_PER_ELEMENT)
}

/** The version has an entry of its own, so that it can be read without the bytes. */
const VERSION = 'version'

function formerVersion(name: string): string {
  return `${name}.${VERSION}`
}

async function readVersion(store: IDBObjectStore, name: string): Promise<number> {
  const [version, former] = await Promise.all(
    [[name, VERSION], formerVersion(name)].map((key) => answer<unknown>(store.get(key))),
  )
  return Number(version ?? former ?? 0)
}

function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error ?? new Error('The store gives no answer'))
  })
}
