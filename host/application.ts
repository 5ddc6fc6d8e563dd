// Runs the application in child processes, and joins them with all that speaks with them: phones, browsers, requests, cloud
// connectors and the other hosts.

import type { IncomingMessage, Server as HttpServer } from 'node:http'
import { join, resolve } from 'node:path'
import type pg from 'pg'
import type { Server } from 'socket.io'
import { readConnectorKeys } from '../common/connectorProtocol'
import { HOUSEKEEPING, msgTypeMap } from '../common/hostProtocol'
import type { Say } from './answers'
import { appMessages } from './appMessages'
import { Connectors } from './connectors'
import { FirstPage } from './pages/firstPage'
import type { PageHeaders } from './pages/pagePolicy'
import { Parameters } from './parameters'
import { WorkerPool } from './processes/workerPool'
import { RestRequests } from './requests/restRequests'
import { TemporaryFiles } from './requests/temporaryFiles'
import { Uploads } from './requests/uploads'
import { browserOf, cookiesOf } from './sessions/browserCookie'
import { ONLINE_ADDRESS } from './sessions/onlineSessions'
import { Phones } from './sessions/phones'
import { Renderers } from './sessions/renderers'
import { ServerSessions } from './sessions/serverSessions'
import { TRACE_ADDRESS, TraceViewer } from './sessions/traceViewer'
import type { HostSettings } from './settings'
import { firstMessages, startParameters } from './startValues'
import type { AppPlace } from './startValues'

/** In milliseconds. One process then removes what is old or too much of the trace, and testers' old pictures. */
const CLEANING_INTERVAL = 3_600_000

/** The server for which the application runs. */
export interface Surroundings {
  readonly http: HttpServer
  readonly io: Server
  readonly database: pg.Pool
  readonly place: AppPlace
  /** What the build has made. */
  readonly distFolder: string
  readonly pageHeaders: PageHeaders
  /** The words of the app for what the server itself answers. */
  readonly say: Say
  /** From where a request comes. */
  readonly addressOf: (request: IncomingMessage) => string
  /** Parameters that were changed while hosts ran. */
  readonly changedParameters: Readonly<Record<string, string>>
}

export interface RunningApplication {
  readonly workers: WorkerPool
  readonly renderers: Renderers
  readonly rest: RestRequests
  readonly firstPage: FirstPage
  readonly traceViewer: TraceViewer
  stop(): Promise<void>
}

export function runApplication(
  settings: HostSettings,
  { http, io, database, place, distFolder, pageHeaders, say, addressOf, changedParameters }: Surroundings,
): RunningApplication {
  const { cipherKey, connectorKeys } = settings.services
  const values = { ...startParameters(settings, place.url), ...changedParameters }
  const parameters = new Parameters(values, io, database, (cnt) =>
    workers.broadcast({ type: msgTypeMap.changedAppParam, cnt }),
  )
  const workers = new WorkerPool(
    settings.workers,
    join(distFolder, 'cloud/app.js'),
    (index) => firstMessages(settings, place, values, index),
    {
      onMessage: (worker, message) => receive(worker, message),
      onLost(worker) {
        for (const sessions of [rest, phones, serverSessions, renderers, connectors])
          sessions.workerLost(worker)
      },
    },
  )
  const connectors = new Connectors(http, readConnectorKeys(connectorKeys), workers)
  const phones = new Phones(workers)
  const serverSessions = new ServerSessions(workers)
  serverSessions.start(HOUSEKEEPING)
  const renderers = new Renderers(workers, (purpose) => (purpose ? TRACE_ADDRESS : ONLINE_ADDRESS), cipherKey)
  const traceViewer = new TraceViewer(renderers, place.url, cipherKey, pageHeaders, say)
  const temporaryFiles = new TemporaryFiles(join(place.appRoot, 'files/temp'), cipherKey)
  const rest = new RestRequests(
    workers,
    (sid, request) => renderers.workerFor(sid, browserOf(request)) ?? phones.worker(sid),
    new Uploads({
      files: temporaryFiles,
      publicUrl: `${place.publicUrl}/files/temp`,
      limit: settings.uploadLimit,
    }),
    resolve(place.appRoot),
    say,
  )
  const firstPage = new FirstPage(
    join(distFolder, 'pages'),
    () => workers.leastBusy()?.send({ type: 'firstLook', launcher: settings.launcherId }) ?? false,
    pageHeaders,
  )
  const receive = appMessages({
    io,
    databaseUrl: settings.databaseUrl,
    workers,
    parameters,
    phones,
    renderers,
    serverSessions,
    connectors,
    rest,
    firstPage,
    traceLink: (session) => traceViewer.link(session),
  })
  io.on('connection', (socket) => {
    const remoteAddress = addressOf(socket.request)
    phones.accept(socket, remoteAddress)
    renderers.accept(socket, browserOf(socket.request), remoteAddress, cookiesOf(socket.request))
  })
  const cleaning = setInterval(
    () => workers.leastBusy()?.send({ type: msgTypeMap.deleteTraceFiles }),
    CLEANING_INTERVAL,
  )
  return {
    workers,
    renderers,
    rest,
    firstPage,
    traceViewer,
    async stop() {
      await parameters.stop()
      temporaryFiles.stop()
      clearInterval(cleaning)
      // Phones are cut off first, so that each session can end what it has begun while its process still runs.
      io.disconnectSockets(true)
      renderers.endAll()
      serverSessions.endAll()
      await workers.stop()
      connectors.stop()
    },
  }
}
