// A cloud connector with the way to it, for tests: an application asks, the hosting process passes the question on, and the
// connector answers over a real line.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { vi } from 'vitest'
import type { MessageToApp, MessageToHost } from '../../common/hostProtocol'
import { Connector } from '../../connector/connector'
import type { Configuration } from '../../connector/configuration'
import { Connectors } from '../../host/connectors'
import type { AppWorker } from '../../host/worker'
import { handleMessage } from '../../runtime/entry/hostLink'
import type { Application } from '../../runtime/application/application'
import { startRelay } from './relay'

export const CONNECTOR_KEY = 'a key that nobody else has'.replaceAll(' ', '-')
export const CONNECTOR_NAME = 'store'

export interface ConnectorLink {
  readonly url: string
  readonly host: Connectors
  /** What both ends have logged. */
  readonly said: string[]
  /** Cuts the line between the two, and waits until the connector is back. */
  cut(): Promise<void>
  /** Lets the application use the connector, as if it ran in a process of the host. */
  serve(application: Application): AppWorker
  stop(): Promise<void>
}

/** `offers`: what the connector's configuration names. */
export async function openConnector(offers: Partial<Configuration> = {}): Promise<ConnectorLink> {
  const http = createServer()
  await new Promise<void>((done) => http.listen(0, '127.0.0.1', done))
  const relay = await startRelay(() => (http.address() as AddressInfo).port)
  const url = `http://127.0.0.1:${relay.port}`
  const workers: AppWorker[] = []
  const said: string[] = []
  const host = new Connectors(
    http,
    new Map([[CONNECTOR_NAME, CONNECTOR_KEY]]),
    { broadcast: (message) => workers.forEach((worker) => worker.send(message)) },
    (_level, text) => said.push(text),
  )
  const settings = { name: CONNECTOR_NAME, key: CONNECTOR_KEY, cloud: url, ...offers }
  const connector = new Connector(settings, (text) => said.push(text))
  const joins = (): number => said.filter((text) => text.startsWith('Joined')).length
  const hasJoined = (times: number): Promise<unknown> =>
    vi.waitUntil(() => joins() === times, { interval: 5, timeout: 30_000 })
  await hasJoined(1)
  return {
    url,
    host,
    said,
    async cut() {
      const before = joins()
      relay.cut()
      await hasJoined(before + 1)
    },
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
      connector.stop()
      host.stop()
      await relay.close()
      await new Promise((done) => http.close(done))
    },
  }
}
