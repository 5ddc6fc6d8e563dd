// A renderer in a page of its own, with plain widgets and without a native shell, for tests and benchmarks.

import type { ClientCommand, ClientEvent, DeviceProperties } from '../common/protocol'
import { Client } from './client'
import type { ClientOptions } from './client'
import { callOperation } from './commands/clientObject'
import type { ElementDescription } from './element/description'
import { Element } from './element/element'
import type { ClientDevice } from './ports'

export class Box extends Element {
  protected override createNode(description: ElementDescription): HTMLElement {
    return document.createElement(typeof description.tag === 'string' ? description.tag : 'div')
  }
}

/** Records what would go to the shell. */
export class PlainDevice implements ClientDevice {
  readonly id = 'device-ui'
  readonly commands = new Set<string>()
  readonly posted: unknown[] = []
  isMobile = false
  insideShell = false
  readonly type = 'desktop'
  browserName = 'Chrome'
  operatingSystem = 'linux'
  operatingSystemVersion = ''

  getProp(): DeviceProperties {
    return {} as DeviceProperties
  }
  updateProp(): void {}
  updateAppuiClasses(): void {}
  processRequest(command: ClientCommand): void {
    callOperation(this, command.id, [command.cnt])
  }
  postToShell(message: unknown): void {
    this.posted.push(message)
  }
}

export interface Fixture {
  client: Client
  device: PlainDevice
  /** Every event that went to the application side. */
  sent: ClientEvent[]
  /** Gives commands to the renderer and runs them at once, so that no test waits for a frame. */
  run: (commands: ClientCommand[]) => void
}

/** Events are added to `sent`, unless the options bring a connection. */
export function startClient(
  options: Partial<ClientOptions> = {},
  device: Partial<PlainDevice> = {},
): Fixture {
  const root = document.createElement('div')
  document.body.append(root)
  const plain = Object.assign(new PlainDevice(), device)
  const client = new Client({ root, offline: false, createDevice: () => plain, ...options })
  client.widgets.register('Box', Box)
  const sent: ClientEvent[] = []
  if (!options.connect) client.setProxy({ send: (_sender, events) => void sent.push(...events) })
  client.createApp()
  const { loop, requirements } = client.mainFrame
  const run = (commands: ClientCommand[]): void => {
    client.mainFrame.processRequest(commands)
    while (loop.cache.length > 0 && !requirements.paused) loop.runSlice()
  }
  return { client, device: plain, sent, run }
}
