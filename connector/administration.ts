// What the cloud may change of the connector itself. Each change needs a key of its own, which the application doesn't have:
// otherwise it could open whatever the configuration leaves closed.

import type { ConnectorCommand } from '../common/connectorProtocol'
import { isSameSecret } from '../common/sameSecret'
import { isRecord } from '../common/values'
import { fromRecord } from '../runtime/fs/node/remoteDriver'
import type { Settings } from './configuration'

/** The program that runs the connector. */
export interface Program {
  /** Replaces what the cloud may use. Fails, and changes nothing, when the connector couldn't begin with it. */
  configure(configuration: unknown): Promise<void>
  /** Replaces the program's own script. */
  renew(code: string | Uint8Array): Promise<void>
  restart(): void
  /** The connector has joined the cloud, and so it works. */
  joined(): unknown
}

export interface Outcome {
  readonly result: unknown
  /** The program starts again when the answer has left. */
  readonly restart?: boolean
}

export async function administer(
  settings: Settings,
  program: Program | undefined,
  { cmd, args }: ConnectorCommand,
): Promise<Outcome> {
  const { databases = {}, folders = {}, plugins = {} } = settings
  if (cmd === 'ping') {
    const [names, places, codes] = [databases, folders, plugins].map((record) => Object.keys(record))
    return { result: { databases: names, folders: places, plugins: codes } }
  }
  const given: readonly unknown[] = Array.isArray(args) ? args : []
  const options = given.at(-1)
  if (!program || !settings.adminKey)
    throw new Error('This connector can only be changed on its own machine: it has no "adminKey"')
  if (!isRecord(options) || !isSameSecret(String(options.key), settings.adminKey))
    throw new Error("This isn't the key with which the connector can be changed")
  switch (cmd) {
    case 'restart':
      return { result: true, restart: true }
    case 'changeConfig':
      await program.configure(given[0])
      return { result: true, restart: true }
    case 'changeCode':
      await program.renew(fromRecord(given[0]) as string | Uint8Array)
      return { result: true, restart: options.restart !== false }
    default:
      throw new Error(`This connector has no command ${cmd}`)
  }
}
