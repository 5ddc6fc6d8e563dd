// The files in which records wait for the statistics server. All sessions share the folder, on the cloud also those of other
// processes and hosts. A file is written as long as its name is "ID.json", waits to be sent as "ID__@.json", and belongs to
// whoever sends it as "ID__@TIME.json".

import type { FS } from '../fs/fs'
import type { File } from '../fs/file'

const FOLDER = '_logs'
const CLOSED = '__@'
const END = '.json'
/** Milliseconds after which a file that nobody has finished is free again. */
const ABANDONED = 30 * 60_000

export class RecordFolder {
  constructor(
    private readonly fs: FS,
    /** The cloud's permanent files have public addresses. */
    private readonly type: 'permanent' | 'private',
  ) {}

  /** Writes the whole file anew. The old content stays until the new one is complete. */
  async write(name: string, content: object): Promise<void> {
    await this.fs.directory(FOLDER, this.type).create()
    const fresh = this.file(`${name}.new`)
    try {
      await fresh.create()
      await fresh.write(JSON.stringify(content))
    } finally {
      await fresh.close()
    }
    await fresh.rename(name + END)
  }

  /** Nothing more is written into the file. It can be sent. */
  async finish(name: string): Promise<void> {
    await this.file(name + END).rename(name + CLOSED + END)
  }

  /** Takes all files that wait, one after the other. Each is removed when `send` resolves true. */
  async sendAll(send: (content: unknown) => Promise<boolean>): Promise<void> {
    for (const name of await this.names()) {
      const [id = '', since] = name.slice(0, -END.length).split(CLOSED)
      if (since === '') {
        const own = await this.take(name, `${id}${CLOSED}${Date.now()}${END}`)
        if (own) await this.sendOne(own, id, send)
      } else if (await this.isAbandoned(name, since)) await this.take(name, id + CLOSED + END)
    }
  }

  private async sendOne(file: File, id: string, send: (content: unknown) => Promise<boolean>): Promise<void> {
    let isDone = false
    try {
      const content = parse(await file.readAll())
      isDone = content === undefined || (await send(content))
    } finally {
      if (isDone) await file.remove()
      else await file.rename(id + CLOSED + END)
    }
  }

  /** Only one of those who try gets the file. */
  private async take(name: string, newName: string): Promise<File | undefined> {
    const file = this.file(name)
    return file.rename(newName).then(
      () => file,
      () => undefined,
    )
  }

  private async isAbandoned(name: string, since: string | undefined): Promise<boolean> {
    try {
      const time = since === undefined ? (await this.file(name).dateTime()).getTime() : Number(since)
      return Date.now() - time > ABANDONED
    } catch {
      // Its session has just closed it, so that it has another name.
      return false
    }
  }

  private async names(): Promise<string[]> {
    const folder = this.fs.directory(FOLDER, this.type)
    if (!(await folder.exists())) return []
    return (await folder.list())
      .map(({ path }) => path.slice(FOLDER.length + 1))
      .filter((name) => name.endsWith(END))
  }

  private file(name: string): File {
    return this.fs.file(`${FOLDER}/${name}`, this.type)
  }
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
