// A cloud connector with the way to it, for tests: an application asks, the hosting process passes the question on, and the
// connector answers over a real line.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { vi } from 'vitest'
import type { MessageToApp, MessageToHost } from '../../common/hostProtocol'
import { Connector } from '../../connector/connector'
import type { Configuration, Settings } from '../../connector/configuration'
import { Connectors } from '../../host/connectors'
import type { AppWorker } from '../../host/processes/worker'
import { handleMessage } from '../../runtime/entry/hostLink'
import type { Application } from '../../runtime/application/application'
import { PATIENCE } from './patience'
import { startRelay } from './relay'

export const CONNECTOR_KEY = 'a key that nobody else has'.replaceAll(' ', '-')
export const CONNECTOR_NAME = 'store'
const JOINED = 'has joined'

export interface ConnectorLink {
  readonly url: string
  readonly host: Connectors
  /** What both ends have logged. */
  readonly said: string[]
  /** Is called in the turn in which the host lets the connector in. */
  onJoin?: (() => unknown) | undefined
  /** Cuts the line between the two, and waits until the connector is back. */
  cut(): Promise<void>
  /** Waits until the connector is there again after the action. */
  rejoinsAfter<T>(action: () => T): Promise<Awaited<T>>
  /** Lets the application use the connector, as if it ran in a process of the host. */
  serve(application: Application): AppWorker
  stop(): Promise<void>
}

type Start = (settings: Settings, say: (text: string) => void) => { stop(): unknown }

/** `offers`: what the connector's configuration names. `start`: without it the connector runs in the test's process. */
export async function openConnector(
  offers: Partial<Configuration> = {},
  start: Start = (settings, say) => new Connector(settings, say),
): Promise<ConnectorLink> {
  const http = createServer()
  await new Promise<void>((done) => http.listen(0, '127.0.0.1', done))
  const relay = await startRelay(() => (http.address() as AddressInfo).port)
  const url = `http://127.0.0.1:${relay.port}`
  const workers: AppWorker[] = []
  const said: string[] = []
  let link: ConnectorLink | undefined
  const host = new Connectors(
    http,
    new Map([[CONNECTOR_NAME, CONNECTOR_KEY]]),
    { broadcast: (message) => workers.forEach((worker) => worker.send(message)) },
    (_level, text) => {
      said.push(text)
      if (text.endsWith(JOINED)) setImmediate(() => link?.onJoin?.())
    },
  )
  const settings = { name: CONNECTOR_NAME, key: CONNECTOR_KEY, cloud: url, ...offers }
  const joins = (): number => said.filter((text) => text.endsWith(JOINED)).length
  const rejoinsAfter = async <T>(action: () => T): Promise<Awaited<T>> => {
    const before = joins()
    const result = await action()
    await vi.waitUntil(() => joins() > before, { interval: 5, timeout: PATIENCE })
    return result
  }
  const connector = await rejoinsAfter(() => start(settings, (text) => said.push(text)))
  link = {
    url,
    host,
    said,
    rejoinsAfter,
    cut: () => rejoinsAfter(() => relay.cut()),
    serve(application) {
      const platform = { createFileDriver: () => application.fileDriver! }
      const receive = (message: MessageToApp): void =>
        void setImmediate(() => handleMessage(application, message, platform))
      const worker = { send: (message: MessageToApp) => (receive(message), true) } as unknown as AppWorker
      workers.push(worker)
      const { host: before } = application
      application.host = {
        exit: () => undefined,
        send(message: MessageToHost) {
          if (message.type !== 'ccm') before?.send(message)
          // As between processes, nothing but JSON arrives.
          else host.ask(worker, JSON.parse(JSON.stringify(message.cnt)) as Record<string, unknown>)
        },
      }
      application.services = { ...application.services!, connectorKeys: `${CONNECTOR_NAME}:${CONNECTOR_KEY}` }
      return worker
    },
    async stop() {
      await connector.stop()
      host.stop()
      await relay.close()
      await new Promise((done) => http.close(done))
    },
  }
  return link
}
