// Files and plugins of a machine elsewhere, on which a cloud connector runs. Only the cloud reaches connectors. A database
// behind one is a `Database` after `setRemoteConnector`.

import { FS } from '../fs/fs'
import { RemoteDriver } from '../fs/node/remoteDriver'
import type { Session } from '../session/session'

/** The folder's files: `new RemoteFS(session, 'store://prices').file('today.csv').readAll()`. */
export class RemoteFS extends FS {
  /**
   * `root`: the connector's name, "://" and the folder's name on the connector. `key`: the connector's key, if it isn't the
   * one of the cloud's settings.
   */
  constructor(app: Session, root: string, key?: string) {
    const ask = openPlace(app, 'RemoteFS', root, key)
    super(new RemoteDriver((cmd, args) => ask((fs) => ({ cmd, fs, args }))))
  }
}

/** Code that a connector offers. `name`: as for files. */
export class RemotePlugin {
  /** The numbers by which the connector knows the counterparts of these objects. */
  private readonly instances = new Map<object, number>()
  private nextIndex = 0
  private readonly ask: AskPlace

  constructor(app: Session, name: string, key?: string) {
    this.ask = openPlace(app, 'RemotePlugin', name, key)
  }

  /** `instance`: a name that the plugin gives to the outside, or an object that has its counterpart there. */
  callMethod(instance: string | object, method: string, ...args: readonly unknown[]): Promise<unknown> {
    const obj = typeof instance === 'string' ? instance : this.describe(instance)
    return this.ask((plugin) => ({ cmd: method, type: 'cm', plugin, obj, args }))
  }

  /** The connector forgets the object's counterpart. */
  async destroyObject(instance: object): Promise<void> {
    const instanceIndex = this.instances.get(instance)
    const obj = { ...this.serializeObject(instance), instanceIndex }
    this.instances.delete(instance)
    await this.ask((plugin) => ({ type: 'do', plugin, obj }))
  }

  /** What the counterpart must know of the object when it is made. */
  protected serializeObject(_instance: object): object | undefined {
    return undefined
  }

  private describe(instance: object): object {
    const known = this.instances.get(instance)
    if (known !== undefined) return { instanceIndex: known }
    const instanceIndex = this.nextIndex++
    this.instances.set(instance, instanceIndex)
    return { ...this.serializeObject(instance), instanceIndex }
  }
}

/** Asks for something with the command that the function makes of the place's name on the connector. */
type AskPlace = (command: (name: string) => object) => Promise<unknown>

function openPlace({ application }: Session, className: string, address: string, key?: string): AskPlace {
  if (application.isOffline()) throw new Error(`Cannot create App.${className} instance in offline mode`)
  const [conn = '', name = ''] = address.split('://')
  return (command) => application.hostQuestions.askConnector({ conn, key }, { ...command(name) })
}
