// Exchanges messages with other processes and sessions over a topic of a Redis server. Each element hears what others say
// on its topic, never itself. Whoever reaches the server can speak for anybody, so a message's sender proves nothing.

import type { RedisClientType } from '@redis/client'
import { generateUID24 } from '../../common/ids'
import { isRecord, parseJson } from '../../common/values'
import { within } from '../../common/within'
import { toError } from '../errors/exceptions'
import { inBackground } from '../errors/inBackground'
import type { Session } from '../session/session'
import { optionalPackage } from '../errors/optionalPackage'

export interface PubsubDescription {
  readonly id: string
  readonly name?: string
  readonly topic?: string
  readonly host?: string
  readonly port?: number
  readonly password?: string
}

/** The part of a screen that this element needs. */
interface Place {
  readonly app: Session
}

interface Clients {
  readonly subscriber: RedisClientType
  readonly publisher: RedisClientType
}

/** Milliseconds for each answer of the server. */
const TIME_LIMIT = 5000

export class Pubsub {
  readonly id: string
  readonly name: string | undefined
  /** Marks this element's own messages. */
  readonly pubID = generateUID24()
  readonly app: Session
  host = '127.0.0.1'
  port = 6379
  password: string | undefined
  /** Called for each message of somebody else. `id`: whom the message names as its sender. */
  onMessage?: (id: unknown, message: unknown) => unknown
  private currentTopic: string | undefined
  private clients: Clients | undefined

  constructor(view: Place, { id, name, topic, host, port, password }: PubsubDescription) {
    this.app = view.app
    this.id = id
    this.name = name
    this.currentTopic = topic || undefined
    if (host) this.host = host
    if (port) this.port = port
    this.password = password || undefined
    this.app.eleMap.set(id, this)
  }

  get topic(): string | undefined {
    return this.currentTopic
  }

  /** False without a topic. Fails when the server can't be reached or refuses the password. */
  async connect(): Promise<boolean> {
    if (!this.currentTopic) return false
    await this.disconnect()
    const { createClient } = await optionalPackage(
      () => import('@redis/client'),
      '@redis/client',
      'Exchanging messages',
    )
    const { host, port, password } = this
    const open = async (): Promise<RedisClientType> => {
      const client: RedisClientType = createClient({
        socket: { host, port, connectTimeout: TIME_LIMIT },
        ...(password && { password }),
      })
      // The client tries again by itself.
      client.on('error', (error: unknown) => this.warn(error))
      await firstConnection(client)
      return client
    }
    const subscriber = await open()
    try {
      this.clients = { subscriber, publisher: await open() }
      await inTime(subscriber.subscribe(this.currentTopic, this.hear))
    } catch (error) {
      subscriber.destroy()
      this.clients?.publisher.destroy()
      this.clients = undefined
      throw error
    }
    return true
  }

  /** An empty topic changes nothing. */
  async setTopic(topic: string): Promise<void> {
    const [before, subscriber] = [this.currentTopic, this.clients?.subscriber]
    if (!topic || topic === before) return
    this.currentTopic = topic
    if (!subscriber) return
    if (before) await inTime(subscriber.unsubscribe(before))
    await inTime(subscriber.subscribe(topic, this.hear))
  }

  /** False without a topic or a connection. */
  async sendMessage(message: unknown): Promise<boolean> {
    const { currentTopic: topic, clients, pubID: id } = this
    if (!topic || !clients) return false
    await inTime(clients.publisher.publish(topic, JSON.stringify({ id, content: message })))
    return true
  }

  async close(): Promise<void> {
    if (this.app.eleMap.get(this.id) === this) this.app.eleMap.delete(this.id)
    await this.disconnect()
  }

  private async disconnect(): Promise<void> {
    const { clients } = this
    this.clients = undefined
    if (clients) await Promise.all([end(clients.subscriber), end(clients.publisher)])
  }

  private readonly hear = (text: string): void => {
    const message = parseJson(text)
    if (!isRecord(message)) return this.warn(new Error('A message was no record'))
    if (message.id !== this.pubID) inBackground(this.app, () => this.onMessage?.(message.id, message.content))
  }

  private warn(error: unknown): void {
    this.app.dttobj.addWarning(this.id, `Messages of the topic: ${toError(error).message}`)
  }
}

/** A message that is still on its way gets its time. Without a server it would keep the connection open for ever. */
async function end(client: RedisClientType): Promise<void> {
  if (client.isReady) await inTime(client.close()).catch(() => undefined)
  client.destroy()
}

/** Without a limit, the first connection would be tried for ever. */
async function firstConnection(client: RedisClientType): Promise<void> {
  const failed = new Promise<never>((_resolve, reject) => client.once('error', reject))
  try {
    await inTime(Promise.race([client.connect(), failed]))
  } catch (error) {
    client.destroy()
    throw error
  }
}

function inTime(answer: Promise<unknown>): Promise<unknown> {
  return within(TIME_LIMIT, answer, 'The server for messages does not answer')
}
