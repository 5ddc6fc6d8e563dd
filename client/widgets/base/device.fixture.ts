// A device object in a page of its own. Its renderer only records what it receives.

import type { ClientCommand, ClientEvent } from '../../../common/protocol'
import type { Client } from '../../client'
import { Device } from './device'
import { deviceQuestions } from './shellEmulator/questions'

export { LATER_PLUGINS } from './shellEmulator/laterPlugins'

interface FixtureOptions {
  offline?: boolean
  theme?: Record<string, string>
  shellOrigins?: string[]
  presses?: string
}

export const sent: ClientEvent[] = []
export const ran: ClientCommand[] = []
export const uploaded: { query: object; name: string; size: number }[] = []
export let device: Device

/** `presses`: the buttons that somebody presses in the questions of a set of widgets. Without it there is no set. */
export function start({ offline = true, theme = {}, shellOrigins = [], presses }: FixtureOptions = {}): void {
  const client = {
    id: '123456',
    root: document.body,
    eleMap: new Map(),
    isOffline: () => offline,
    proxy: {
      async sendFiles(query: object, files: readonly File[]): Promise<string> {
        uploaded.push(...files.map(({ name, size }) => ({ query, name, size })))
        return ''
      },
    },
    mainFrame: {
      theme,
      sendEvents: (events: ClientEvent[]) => sent.push(...events),
      processRequest: (commands: ClientCommand[]) => ran.push(...commands),
      loadScript: (src: string) =>
        new Promise((resolve, reject) => {
          const script = Object.assign(document.createElement('script'), { src })
          script.addEventListener('load', resolve)
          script.addEventListener('error', reject)
          document.body.append(script)
        }),
    },
  } as unknown as Client
  if (presses)
    deviceQuestions.set(client, ({ labels, text = '' }, tell) =>
      tell(labels.indexOf(presses) + 1, `${text}!`),
    )
  device = new Device(client, shellOrigins)
  Object.assign(client.mainFrame, { device })
}
