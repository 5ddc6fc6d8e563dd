// Does with the folders of the configuration what the cloud asks for.

import type { ConnectorCommand } from '../common/connectorProtocol'
import { asRecord, isRecord } from '../common/values'
import type { FoundEntry } from '../runtime/fs/driver'
import { Directory } from '../runtime/fs/directory'
import { File } from '../runtime/fs/file'
import { FS } from '../runtime/fs/fs'
import type { UrlRequestOptions, UrlResponse } from '../runtime/fs/http/types'
import { NodeDriver } from '../runtime/fs/node/nodeDriver'
import { onePlace } from '../runtime/fs/node/paths'
import type { Places } from '../runtime/fs/node/paths'
import { fromRecord, toRecord } from '../runtime/fs/node/remoteDriver'
import type { Client } from './client'
import type { Configuration, FolderPlace } from './configuration'

const OPENING = ['createFile', 'openFile', 'openFileForAppend']
const OPERATIONS = new Set(
  `close fileExists read write copyFile renameObject fileLength fileDateTime deleteFile zipFile unzip mkDir dirExists
  copyDir readDirectory zipDirectory removeDirRecursive`
    .split(/\s+/)
    .concat(OPENING),
)

export class Files {
  private readonly folders: ReadonlyMap<string, FolderPlace>
  private readonly addresses: ReadonlySet<string>
  private readonly systems = new Map<string, FS>()

  constructor({ folders = {}, addresses = [] }: Configuration) {
    this.folders = new Map(Object.entries(folders))
    this.addresses = new Set(addresses.map((address) => new URL(address).origin))
  }

  async run(client: Client, { cmd = '', fs: name, args }: ConnectorCommand): Promise<unknown> {
    const fs = this.open(String(name))
    if (!Array.isArray(args)) throw new Error('The arguments are missing')
    if (cmd === 'httpRequest') return request(fs, args)
    if (!OPERATIONS.has(cmd)) throw new Error(`A folder has no command ${cmd}`)
    const given = args.map((value) => this.read(client, fs, value))
    const [file] = given
    const id = isRecord(args[0]) ? args[0].id : undefined
    if (cmd === 'close') client.files.delete(String(id))
    const driver = fs.driver as unknown as Record<string, (...given: unknown[]) => Promise<unknown>>
    try {
      const result = await driver[cmd]!(...given)
      if (OPENING.includes(cmd) && file instanceof File) await keep(client, String(id), file)
      return cmd === 'readDirectory' ? (result as FoundEntry[]).map(entryRecord) : toRecord(result)
    } catch (error) {
      throw withoutFolder(error, (fs.driver as NodeDriver).appRoot)
    }
  }

  private open(name: string): FS {
    const known = this.systems.get(name)
    if (known) return known
    const folder = this.folders.get(name)
    if (!folder) throw new Error(`This connector has no folder ${name}`)
    const driver = new NodeDriver({
      rootPath: folder.path,
      publicUrl: '',
      places: placesIn(name, folder),
      mayAsk: ({ origin }) => this.addresses.has(origin),
    })
    const fs = new FS(driver)
    this.systems.set(name, fs)
    return fs
  }

  /** An argument as the cloud has sent it. */
  private read(client: Client, fs: FS, value: unknown): unknown {
    if (!isRecord(value)) return value
    const path = String(value.path)
    if (value._t === 'directory') return new Directory(fs, path)
    if (value._t !== 'file') return fromRecord(value)
    const open = client.files.get(String(value.id))
    // An open file may have been renamed meanwhile.
    return open?.fs === fs ? Object.assign(open, { path }) : new File(fs, path)
  }
}

function placesIn(name: string, { path, readOnly = false }: FolderPlace): Places {
  try {
    return onePlace(path, readOnly)
  } catch (cause) {
    throw new Error(`The connector's folder ${name} can't be opened`, { cause })
  }
}

async function keep(client: Client, id: string, file: File): Promise<void> {
  // Meanwhile the one who asked may have gone.
  if (client.hasEnded) await file.close()
  else client.files.set(id, file)
}

async function request(fs: FS, [url, method, options]: readonly unknown[]): Promise<unknown> {
  const address = isRecord(url) ? String(url.url) : ''
  const given = asRecord(options) as UrlRequestOptions
  const answer: UrlResponse = await fs
    .url(address)
    .request(String(method), { ...given, body: fromRecord(given.body) })
  return { ...answer, body: toRecord(answer.body), error: answer.error?.message }
}

function entryRecord({ path, isFile }: FoundEntry): object {
  return { path, type: isFile ? 'file' : 'directory' }
}

/** The system's messages name whole paths. The cloud knows only those within the folder. */
function withoutFolder(error: unknown, folder: string): unknown {
  if (error instanceof Error) error.message = error.message.replaceAll(folder, '')
  return error
}
