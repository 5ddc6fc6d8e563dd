// A cloud connector: joins the cloud, does what the application asks of this machine, and joins again whenever the line was
// cut. What it was asked before a cut is never done again: whoever asked has been told.

import type { IncomingMessage } from 'node:http'
import { WebSocket } from 'ws'
import { CONNECTOR_ADDRESS, MOST_MESSAGE_BYTES, REFUSALS } from '../common/connectorProtocol'
import type {
  ConnectorAnswer,
  ConnectorCommand,
  MessageFromConnector,
  MessageToConnector,
} from '../common/connectorProtocol'
import { endWhenSilent } from '../common/liveSocket'
import { isSameSecret } from '../common/sameSecret'
import { administer } from './administration'
import type { Outcome, Program } from './administration'
import { Client } from './client'
import { cloudsOf } from './configuration'
import type { Settings } from './configuration'
import { Databases } from './databases'
import { Files } from './files'
import { Plugins } from './plugins'

/** Milliseconds before the next attempt. The pause grows with each that fails. */
const [FIRST_PAUSE, LONGEST_PAUSE] = [1000, 30_000]
/** Milliseconds for the cloud to let a connector in. */
const PATIENCE = 10_000

/**
 * Keeps one line to each cloud of the settings. The services for databases, files and plugins are
 * shared by all lines, but what a client holds open belongs to the line on which it asked.
 */
export class Connector {
  private readonly databases: Databases
  private readonly files: Files
  private readonly plugins: Plugins
  private readonly sockets = new Set<WebSocket>()
  private isStopped = false

  constructor(
    private readonly settings: Settings,
    private readonly log: (text: string) => void,
    private readonly program?: Program,
  ) {
    this.databases = new Databases(settings, log)
    this.files = new Files(settings)
    this.plugins = new Plugins(settings)
    for (const cloud of cloudsOf(settings)) this.join(cloud, FIRST_PAUSE)
  }

  /**
   * The flag is set before the sockets close, because their `close` handlers look at it to decide
   * on another attempt. An attempt already waiting for its timer ends at the top of `join`.
   */
  stop(): void {
    this.isStopped = true
    for (const socket of this.sockets) socket.close()
  }

  private join(cloud: string, pause: number): void {
    if (this.isStopped) return
    const { name, key } = this.settings
    const address = new URL(CONNECTOR_ADDRESS + name, cloud)
    // Turns http into ws and https into wss, so an encrypted address stays encrypted.
    address.protocol = address.protocol.replace('http', 'ws')
    const socket = new WebSocket(address, {
      headers: { authorization: `Bearer ${key}` },
      maxPayload: MOST_MESSAGE_BYTES,
      handshakeTimeout: PATIENCE,
    })
    this.sockets.add(socket)
    // Made anew for each line: after a cut nothing of the old clients can be reached by the next
    // line.
    const clients = new Map<string, Client>()
    let [reason, wait] = ['', pause]
    // `upgrade` comes before `open` and is the moment that hands over the raw socket, which
    // `endWhenSilent` needs besides the WebSocket.
    socket.once('upgrade', ({ socket: line }: IncomingMessage) =>
      socket.once('open', () => endWhenSilent(socket, line)),
    )
    socket.once('open', () => {
      this.log(`Joined ${cloud} as ${name}`)
      wait = FIRST_PAUSE
      this.program?.joined()
    })
    socket.on('message', (text: Buffer) =>
      this.take(socket, clients, JSON.parse(text.toString()) as MessageToConnector),
    )
    socket.on('error', ({ message }) => {
      // A refused upgrade is reported with a message that ends with its status, which picks the
      // text from REFUSALS. Anything else, such as a refused connection, keeps its own message.
      // `close` follows and logs the reason.
      const [, refusal = message] =
        Object.entries(REFUSALS).find(([status]) => message.endsWith(status)) ?? []
      reason = refusal
    })
    socket.once('close', () => {
      this.sockets.delete(socket)
      for (const client of clients.values()) client.end()
      if (this.isStopped) return
      this.log(`Not connected to ${cloud}${reason && `: ${reason}`}`)
      // Failed attempts are followed by pauses of 1, 2, 4, 8, 16 and then 30 seconds. A successful
      // join has set `wait` back, so after a cut the first pause is one second again.
      setTimeout(() => this.join(cloud, Math.min(wait * 2, LONGEST_PAUSE)), wait)
    })
  }

  /**
   * A client is made with the first message of its sender and kept until `ended`. Answers aren't
   * awaited here, so a slow command doesn't hold up the messages behind it, and answers may leave
   * in another order than the questions came.
   */
  private take(socket: WebSocket, clients: Map<string, Client>, message: MessageToConnector): void {
    const client = clients.get(message.from) ?? new Client()
    if (message.type === 'ended') {
      client.end()
      clients.delete(message.from)
      return
    }
    clients.set(message.from, client)
    this.answer(socket, client, message).catch((error: unknown) =>
      this.log(`An answer was not sent: ${String(error)}`),
    )
  }

  private async answer(
    socket: WebSocket,
    client: Client,
    { key, data: command }: Extract<MessageToConnector, { type: 'remoteCmd' }>,
  ): Promise<void> {
    // `restart` is taken out, as it is meant for this side and not for the asker. A failure
    // becomes an answer as well, so the asker isn't left waiting.
    const { restart, ...answer } = await this.run(client, key, command).catch(failure)
    const { cbid } = command
    // A command without `cbid` has been carried out but wants no answer. If the line was cut
    // meanwhile, the answer is dropped.
    if (cbid === undefined || socket.readyState !== WebSocket.OPEN) return
    // The restart waits until the answer has been handed to the line, otherwise the process could
    // end before it is sent.
    socket.send(textOf(cbid, answer), () => restart && this.program?.restart())
  }

  private async run(
    client: Client,
    key: unknown,
    command: ConnectorCommand,
  ): Promise<ConnectorAnswer & Partial<Outcome>> {
    if (command.app) return administer(this.settings, this.program, command)
    if (!isSameSecret(String(key), this.settings.key)) throw new Error("This isn't the key of the connector")
    const service = command.fs ? this.files : command.plugin ? this.plugins : this.databases
    return { result: await service.run(client, command) }
  }
}

/**
 * Reduces whatever was thrown to plain fields that survive JSON. A code is kept only if it is a
 * string, such as '22012', and `closed` appears only when it is set.
 */
function failure(thrown: unknown): ConnectorAnswer & Partial<Outcome> {
  const error = thrown instanceof Error ? thrown : new Error(String(thrown))
  const { code, closed } = error as { code?: unknown; closed?: boolean }
  return { error: error.message, ...(typeof code === 'string' && { code }), ...(closed && { closed }) }
}

/**
 * Measures bytes, not characters, since an é takes two bytes. A result that is too long or can't
 * be written as JSON is replaced by an error under the same `cbid`.
 */
function textOf(cbid: string, data: ConnectorAnswer): string {
  const write = (answer: ConnectorAnswer): string =>
    JSON.stringify({ type: 'response', cbid, data: answer } satisfies MessageFromConnector)
  try {
    const text = write(data)
    if (Buffer.byteLength(text) <= MOST_MESSAGE_BYTES) return text
    return write({ error: 'The answer is too long for one message: ask for less at a time' })
  } catch (error) {
    return write(failure(error))
  }
}
