// A device object in a page of its own. Its renderer only records what it receives.

import type { ClientCommand, ClientEvent } from '../../../common/protocol'
import type { Client } from '../../client'
import { Device } from './device'

interface FixtureOptions {
  offline?: boolean
  theme?: Record<string, string>
  shellOrigins?: string[]
}

export const sent: ClientEvent[] = []
export const ran: ClientCommand[] = []
export const uploaded: { query: object; name: string; size: number }[] = []
export let device: Device

export function start({ offline = true, theme = {}, shellOrigins = [] }: FixtureOptions = {}): void {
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
  device = new Device(client, shellOrigins)
}
