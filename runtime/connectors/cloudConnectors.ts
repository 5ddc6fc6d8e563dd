// Files and plugins of a machine elsewhere, on which a cloud connector runs. Only the cloud reaches connectors. A database
// behind one is a `Database` after `setRemoteConnector`.

import { LostConnectorError } from '../application/hostQuestions'
import type { HostQuestions } from '../application/hostQuestions'
import { FS } from '../fs/fs'
import { fromRecord, RemoteDriver, toRecord } from '../fs/node/remoteDriver'
import type { Session } from '../session/session'

/** The folder's files: `new RemoteFS(session, 'store://prices').file('today.csv').readAll()`. */
export class RemoteFS extends FS {
  /**
   * `root`: the connector's name, "://" and the folder's name on the connector. `key`: the connector's key, if it isn't the
   * one of the cloud's settings.
   */
  constructor(app: Session, root: string, key?: string) {
    const { ask } = openPlace(app, 'RemoteFS', root, key)
    super(new RemoteDriver((cmd, args) => ask((fs) => ({ cmd, fs, args })), root))
  }
}

/** Code that a connector offers. `name`: as for files. */
export class RemotePlugin {
  private readonly counterparts = new Map<object, Counterpart>()
  private readonly place: Place

  constructor(app: Session, name: string, key?: string) {
    this.place = openPlace(app, 'RemotePlugin', name, key)
  }

  /**
   * `instance`: a name that the plugin gives to the outside, or an object that has its counterpart there. When the connector
   * has gone meanwhile, and the counterpart with it, the next call for the object fails. The one after it makes a new one.
   */
  async callMethod(instance: string | object, method: string, ...args: readonly unknown[]): Promise<unknown> {
    const obj = typeof instance === 'string' ? instance : this.describe(instance)
    const sent = args.map(toRecord)
    return fromRecord(
      await this.place.ask((plugin) => ({ cmd: method, type: 'cm', plugin, obj, args: sent })),
    )
  }

  /** The connector forgets the object's counterpart. */
  async destroyObject(instance: object): Promise<void> {
    const instanceIndex = this.counterparts.get(instance)?.index
    const obj = { ...this.serializeObject(instance), instanceIndex }
    this.counterparts.delete(instance)
    await this.place.ask((plugin) => ({ type: 'do', plugin, obj }))
  }

  /** What the counterpart must know of the object when it is made. */
  protected serializeObject(_instance: object): object | undefined {
    return undefined
  }

  private describe(instance: object): object {
    const { questions, conn } = this.place
    const ends = questions.endsOf(conn)
    const known = this.counterparts.get(instance)
    if (known?.ends === ends) return { instanceIndex: known.index }
    if (known) {
      this.counterparts.delete(instance)
      throw new LostConnectorError()
    }
    const index = questions.nextCounterpart++
    this.counterparts.set(instance, { index, ends })
    return { ...this.serializeObject(instance), instanceIndex: index }
  }
}

/** What a connector has made for an object of the cloud. */
interface Counterpart {
  /** The connector knows it by this number. */
  readonly index: number
  /** How often the connector had gone before. */
  readonly ends: number
}

interface Place {
  readonly questions: HostQuestions
  /** The connector's name. */
  readonly conn: string
  /** Asks for something with the command that the function makes of the place's name on the connector. */
  readonly ask: (command: (name: string) => object) => Promise<unknown>
}

function openPlace({ application }: Session, className: string, address: string, key?: string): Place {
  if (application.isOffline()) throw new Error(`Cannot create App.${className} instance in offline mode`)
  const { hostQuestions: questions } = application
  const [conn = '', name = ''] = address.split('://')
  return { questions, conn, ask: (command) => questions.askConnector({ conn, key }, { ...command(name) }) }
}
