// The folder for files that people have just sent. The application moves what it keeps and removes the rest. Hosts behind
// one balancer share the folder, so what stands in it tells how much each sender has there.

import { createHmac } from 'node:crypto'
import { mkdir, readdir, rm, stat, statfs, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { generateUID36 } from '../../common/ids'
import { networkOf } from '../../common/networks'
import { NamedPlaces } from '../../common/workPlaces'
import type { HostAnswer } from '../answers'
import { log } from '../log'

/** Files that may be there at a time from one network. */
const MOST_OF_NETWORK = 100
/** Milliseconds for which the next one waits until the application has done its work with those before it. */
const PATIENCE = 30_000
const PAUSE = 200
/** Bytes that must stay free. The database often lies on the same disk. */
const SPARE = 1024 ** 3
/** Milliseconds for which the application needs a file at most, if others want its place. */
const IN_USE = 10 * 60_000
const HOUR = 3_600_000
/** Processes that are killed leave their files behind. No session needs them for longer. */
const KEPT = 24 * HOUR

/** Users read its text beside the field with which they sent something. */
export class TooLargeError extends Error {
  constructor(readonly answer: HostAnswer) {
    super(answer)
  }
}

export class TemporaryFiles {
  private readonly cleaning: NodeJS.Timeout
  /** The files of a network look for a place one after the other. At once they would take each other for too many. */
  private readonly turns = new NamedPlaces()

  constructor(
    readonly folder: string,
    /** Keeps the senders' addresses out of the files' names, which others can read. */
    private readonly secret: string,
    private readonly patience = PATIENCE,
  ) {
    const clean = (): void =>
      void this.removeOld().catch((error: unknown) => log('WARN', `Old files stay: ${String(error)}`))
    clean()
    this.cleaning = setInterval(clean, HOUR)
  }

  stop(): void {
    clearInterval(this.cleaning)
  }

  /** Makes an empty file and gives its name. */
  create(remoteAddress: string, extension: string): Promise<string> {
    const network = createHmac('sha256', this.secret)
      .update(networkOf(remoteAddress))
      .digest('hex')
      .slice(0, 16)
    const end = Date.now() + this.patience
    return this.turns.run(network, async () => {
      await mkdir(this.folder, { recursive: true })
      for (;;) {
        const { bavail, bsize } = await statfs(this.folder)
        if (bavail * bsize < SPARE)
          throw new TooLargeError('Ora non possiamo ricevere file. Riprova più tardi.')
        const name = await this.findPlace(network, extension)
        if (name) return name
        if (Date.now() >= end) throw new TooLargeError('Troppi file in una volta. Riprova tra poco.')
        await pause(PAUSE)
      }
    })
  }

  private async findPlace(network: string, extension: string): Promise<string | undefined> {
    const name = `${network}-${generateUID36()}${extension}`
    // It stands there before the others are counted. Otherwise any number could come at once.
    await writeFile(join(this.folder, name), '')
    const ofNetwork = (await readdir(this.folder)).filter((other) => other.startsWith(network))
    if (ofNetwork.length <= MOST_OF_NETWORK || (await this.removeForgotten(ofNetwork))) return name
    await this.remove(name)
    return undefined
  }

  remove(name: string): Promise<void> {
    return rm(join(this.folder, name), { force: true })
  }

  /** Otherwise somebody whom no application serves could keep out all who share his network. False when all are in use. */
  private async removeForgotten(names: readonly string[]): Promise<boolean> {
    const found = await Promise.all(names.map((name) => stat(join(this.folder, name)).catch(() => null)))
    const times = found.map((file) => file?.mtimeMs ?? Infinity)
    const oldest = Math.min(...times)
    if (oldest > Date.now() - IN_USE) return false
    await this.remove(names[times.indexOf(oldest)]!)
    return true
  }

  private async removeOld(): Promise<void> {
    await mkdir(this.folder, { recursive: true })
    for (const name of await readdir(this.folder)) {
      const found = await stat(join(this.folder, name)).catch(() => null)
      if (found?.isFile() && found.mtimeMs < Date.now() - KEPT) await this.remove(name)
    }
  }
}
