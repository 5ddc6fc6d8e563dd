// Asks the app's session what its elements hold, and hears of its failures. Only a server for developers lets the session answer.

import type { Client } from '../../client'
import type { Preview } from '../preview'

export type Properties = Readonly<Record<string, unknown>>

/** What an element has held, and holds now. */
export interface Difference {
  oldValue: unknown
  newValue: unknown
}

interface Message {
  id: string
  data?: { elId: string; props: Properties }
  taggingData?: { elId: string; elNotFound?: boolean; props?: Difference[] }[]
  msg?: string
}

/** Milliseconds. A busy machine answers late, and a replay must not fail for that. */
const PATIENCE = 60_000

export class TestedSession {
  /** The failures since the last `begin`. */
  readonly failures: string[] = []
  private readonly waiting = new Map<string, (message: Message) => void>()

  constructor(preview: Preview) {
    preview.on('testAutoMsg', ({ content }) => {
      const message = content as Message
      if (message.id === 'exception') this.failures.push(message.msg ?? '')
      else this.waiting.get(message.id + (message.data?.elId ?? ''))?.(message)
    })
  }

  begin(client: Client): void {
    this.failures.length = 0
    client.mainFrame.sendEvents([{ id: 'setTestAuto' }])
  }

  /** `elId`: "popup" for what the user is being asked. */
  async read(client: Client, elId: string): Promise<Properties> {
    const answer = await this.ask(client, 'getTestProperties', { elId }, `getTestProperties${elId}`)
    return answer.data?.props ?? {}
  }

  /** Gives nothing while the property has this value. */
  async compare(client: Client, elId: string, name: string, value: unknown): Promise<Difference | undefined> {
    const tags = [{ elId, properties: [{ name, value }] }]
    const answer = await this.ask(client, 'calculateTagResults', tags, 'taggingDataResults')
    return answer.taggingData?.[0]?.props?.[0]
  }

  private ask(client: Client, id: string, content: unknown, answer: string): Promise<Message> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error('The app’s session doesn’t answer')), PATIENCE)
      this.waiting.set(answer, (message) => {
        clearTimeout(timer)
        this.waiting.delete(answer)
        resolve(message)
      })
      client.mainFrame.sendEvents([{ id, content }])
    })
  }
}
