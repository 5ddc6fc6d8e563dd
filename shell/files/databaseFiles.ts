// Keeps databases as files of the phone, which outlive whatever the phone clears of its pages.

import { Filesystem } from '@capacitor/filesystem'
import { bufferToBase64 } from '../../common/buffers'
import type { DatabaseStorage, StoredDatabase } from '../../common/sqlite/sqlJsEngine'
import { DATA } from './addresses'
import { isThere, removeFolder } from './folders'
import { contentOf } from './places'

const FOLDER = 'databases'

export class DatabaseFiles implements DatabaseStorage {
  private readonly turns = new Map<string, Promise<void>>()

  async takeTurn(name: string): Promise<() => void> {
    const before = this.turns.get(name)
    let end = (): void => undefined
    // Nobody can end a turn before it has begun, so the last one ends last.
    this.turns.set(name, new Promise((resolve) => (end = resolve)))
    await before
    return end
  }

  /** When the file was written. */
  async version(name: string): Promise<number> {
    const path = await settled(name)
    return path ? Math.trunc((await Filesystem.stat({ path, directory: DATA })).mtime) : 0
  }

  async read(name: string): Promise<StoredDatabase> {
    const version = await this.version(name)
    if (!version) return { version, bytes: null }
    const content = await contentOf({ path: fileOf(name), directory: DATA })
    return { version, bytes: new Uint8Array(await content.arrayBuffer()) }
  }

  /** The former file stays until the new one is complete. */
  async write(name: string, bytes: Uint8Array, previous: number): Promise<number> {
    if ((await this.version(name)) !== previous) throw new Error('Another page has changed the database')
    const data = bufferToBase64(bytes)
    await Filesystem.writeFile({ path: beside(name), directory: DATA, data, recursive: true })
    await replace(name)
    return this.version(name)
  }

  async remove(name: string): Promise<void> {
    const path = await settled(name)
    if (path) await Filesystem.deleteFile({ path, directory: DATA })
  }
}

export function removeDatabases(app: string): Promise<void> {
  return removeFolder(`${FOLDER}/${app}`)
}

/** `name`: of an app, and with a slash between them that of its database. */
function fileOf(name: string): string {
  return `${FOLDER}/${name}.db`
}

function beside(name: string): string {
  return `${FOLDER}/${name}.new`
}

async function replace(name: string): Promise<void> {
  if (await isThere(fileOf(name), DATA)) await Filesystem.deleteFile({ path: fileOf(name), directory: DATA })
  await Filesystem.rename({ from: beside(name), to: fileOf(name), directory: DATA })
}

/** The launcher may have ended between the two steps of a replacement. */
async function settled(name: string): Promise<string | undefined> {
  if (await isThere(fileOf(name), DATA)) return fileOf(name)
  if (!(await isThere(beside(name), DATA))) return undefined
  await replace(name)
  return fileOf(name)
}
