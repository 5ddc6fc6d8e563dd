// Keeps the phone's databases in the browser's own store, for all tabs of the app.

import type { DatabaseStorage, StoredDatabase } from './sqlJsEngine'

const STORE = 'databases'
/** Milliseconds that a statement waits for another transaction of its own tab. */
const TURN_TIMEOUT = 30_000

export class IndexedDbStorage implements DatabaseStorage {
  private opening: Promise<IDBDatabase> | undefined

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
    const [version, bytes] = await Promise.all([readVersion(store, name), answer<unknown>(store.get(name))])
    return { version, bytes: bytes instanceof Uint8Array ? bytes : null }
  }

  async write(name: string, bytes: Uint8Array, previous: number): Promise<number> {
    const store = await this.store('readwrite')
    if ((await readVersion(store, name)) !== previous)
      throw new Error(`Another tab has changed the database ${name} meanwhile`)
    store.put(bytes, name)
    store.put(previous + 1, versionKey(name))
    await new Promise((resolve, reject) => {
      store.transaction.oncomplete = resolve
      store.transaction.onabort = () =>
        reject(store.transaction.error ?? new Error('The store refused the data'))
    })
    return previous + 1
  }

  private async store(mode: IDBTransactionMode): Promise<IDBObjectStore> {
    this.opening ??= this.openDatabase()
    const database = await this.opening.catch((error: unknown) => {
      this.opening = undefined
      throw error
    })
    return database.transaction(STORE, mode).objectStore(STORE)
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

/** The version has an entry of its own, so that it can be read without the bytes. */
function versionKey(name: string): string {
  return `${name}.version`
}

async function readVersion(store: IDBObjectStore, name: string): Promise<number> {
  return Number((await answer<unknown>(store.get(versionKey(name)))) ?? 0)
}

function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error ?? new Error('The store gives no answer'))
  })
}
