// The hosting process: serves the pages and public files, holds the sockets of phones and browsers, takes uploads,
// and runs the application in child processes between which it relays the messages.

import { mkdir } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, resolve } from 'node:path'
import type { Socket } from 'socket.io'
import { readConnectorKeys } from '../common/connectorProtocol'
import { msgTypeMap } from '../common/hostProtocol'
import { secretsOf } from '../common/serviceSettings'
import { answerBy } from './addresses'
import type { Address } from './addresses'
import { appMessages } from './appMessages'
import { connectHosts, connectionLimit } from './broadcast'
import { browserOf, cookiesOf } from './sessions/browserCookie'
import { mustBeSameKey } from './cipherKey'
import { Connectors } from './connectors'
import { FirstPage } from './pages/firstPage'
import { keptTexts } from './pages/keptTexts'
import { hideInLog, logDebugEntries } from './log'
import { ONLINE_ADDRESS, onlineSessions } from './sessions/onlineSessions'
import { pagePolicy } from './pages/pagePolicy'
import { Parameters, readParameters } from './parameters'
import { Phones } from './sessions/phones'
import { APP_ADDRESS, publicFiles, publicFolders } from './pages/publicFiles'
import { hasOwnName, isFromOtherSite, onlyUnderOwnName } from './otherSites'
import { addressReader } from './remoteAddress'
import { Renderers } from './sessions/renderers'
import { copyResources } from './pages/resourceFiles'
import { RestRequests } from './requests/restRequests'
import { ServerSessions } from './sessions/serverSessions'
import { mustBeUsable } from './settings'
import type { HostSettings } from './settings'
import { requestPace } from './limits/requestPace'
import { MOST_ARRIVING, openSockets } from './limits/sockets'
import { firstMessages, mostConnections, sendConfiguration, startParameters } from './startValues'
import { TemporaryFiles } from './requests/temporaryFiles'
import { TRACE_ADDRESS, TraceViewer } from './sessions/traceViewer'
import { Uploads } from './requests/uploads'
import { webApi } from './requests/webApi'
import { WorkerPool } from './processes/workerPool'

/** The session in which the application settles what was left open. */
const HOUSEKEEPING = 'housekeeping'
/** In milliseconds. One process then removes what is old or too much of the trace, and testers' old pictures. */
const CLEANING_INTERVAL = 3_600_000

export interface Host {
  port: number
  /** The address under which phones and browsers reach it. */
  url: string
  /** How many of the database's connections it may take. Other hosts need some, too. */
  connections: string
  /** Opens what all sessions have done, or the trace of one, for a day. `session`: the address of its trace. */
  traceLink(session?: string): string
  /** Goes on with the pages as they have been built since its start. */
  renewPages(): void
  /** Goes on with the application as it has been built since. False when it can't start: the old one goes on. */
  renewApp(): Promise<boolean>
  stop(): Promise<void>
}

/** `more`: addresses that come before the host's own. */
export async function startHost(
  settings: HostSettings,
  distFolder: string,
  more: readonly Address[] = [],
): Promise<Host> {
  hideInLog(secretsOf(settings.services))
  logDebugEntries(settings.debug)
  const appRoot = join(settings.dataFolder, 'app')
  await mustBeUsable(settings.dataFolder)
  await mkdir(join(appRoot, 'files/private'), { recursive: true })
  await copyResources(join(distFolder, 'public/resources'), join(appRoot, 'resources'))

  const http = createServer((request, response) => answer(request, response))
  let stopping = false
  const addressOf = addressReader(settings.trustProxy)
  const isWelcome = (request: IncomingMessage): boolean =>
    !settings.development ||
    (hasOwnName(request, settings.publicUrl) && !isFromOtherSite(request, settings.publicUrl))
  const io = openSockets(http, (request) => !stopping && isWelcome(request), addressOf)
  const database = await connectHosts(io, settings.databaseUrl)
  await mustBeSameKey(database, settings.services.cipherKey)
  const changedParameters = await readParameters(database)
  const connections = `Database connections: up to ${mostConnections(settings)} of ${await connectionLimit(database)} are for this host`
  await new Promise<void>((done, failed) => {
    http.once('error', failed)
    http.listen({ port: settings.port, host: settings.bind, backlog: MOST_ARRIVING }, done)
  })
  // The server now listens. All that answers its first request is made below without a pause.
  const { port } = http.address() as AddressInfo
  const url = settings.publicUrl || `http://localhost:${port}`
  const publicUrl = url + APP_ADDRESS

  const values = { ...startParameters(settings, url), ...changedParameters }
  const parameters = new Parameters(values, io, database, (cnt) =>
    workers.broadcast({ type: msgTypeMap.changedAppParam, cnt }),
  )
  const workers = new WorkerPool(
    settings.workers,
    join(distFolder, 'cloud/app.js'),
    (index) => firstMessages(settings, { url, appRoot, publicUrl }, values, index),
    {
      onMessage: (worker, message) => receive(worker, message),
      onLost(worker) {
        for (const sessions of [rest, phones, serverSessions, renderers, connectors])
          sessions.workerLost(worker)
      },
    },
  )
  const connectors = new Connectors(http, readConnectorKeys(settings.services.connectorKeys), workers)
  const phones = new Phones(workers)
  const serverSessions = new ServerSessions(workers)
  serverSessions.start(HOUSEKEEPING)
  const renderers = new Renderers(
    workers,
    (purpose) => (purpose ? TRACE_ADDRESS : ONLINE_ADDRESS),
    settings.services.cipherKey,
  )
  const temporaryFiles = new TemporaryFiles(join(appRoot, 'files/temp'), settings.services.cipherKey)
  const rest = new RestRequests(
    workers,
    (sid, request) => renderers.workerFor(sid, browserOf(request)) ?? phones.worker(sid),
    new Uploads({
      files: temporaryFiles,
      publicUrl: `${publicUrl}/files/temp`,
      limit: settings.uploadLimit,
    }),
    resolve(appRoot),
  )
  const pageHeaders = pagePolicy(settings, url)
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

  io.on('connection', (socket: Socket) => {
    const remoteAddress = addressOf(socket.request)
    phones.accept(socket, remoteAddress)
    renderers.accept(socket, browserOf(socket.request), remoteAddress, cookiesOf(socket.request))
  })

  const traceViewer = new TraceViewer(renderers, url, settings.services.cipherKey, pageHeaders)
  const cleaning = setInterval(
    () => workers.leastBusy()?.send({ type: msgTypeMap.deleteTraceFiles }),
    CLEANING_INTERVAL,
  )
  const folders = publicFolders(appRoot, join(distFolder, 'public'), pageHeaders)
  const addresses: Address[] = [
    requestPace(addressOf),
    ...(settings.development ? [onlyUnderOwnName(settings.publicUrl)] : []),
    ...more,
    {
      path: '/*',
      methods: 'all',
      answer: ({ request, response, query }) =>
        query.get('mode') === 'rest' && rest.handle(request, response, query, addressOf(request)),
    },
    webApi(rest, settings, { url, addressOf }),
    onlineSessions(renderers, url.startsWith('https:')),
    traceViewer.address,
    keptTexts(url.startsWith('https:')),
    { path: '/client/configuration.json', answer: (visit) => sendConfiguration(settings, url, visit) },
    { path: '/', answer: ({ request, response }) => firstPage.send(request, response) },
    publicFiles(folders, addressOf),
  ]
  const answer = answerBy(addresses)

  return {
    port,
    url,
    connections,
    traceLink: (session) => traceViewer.link(session),
    renewPages: () => firstPage.readAgain(),
    renewApp: () => workers.renew(),
    async stop() {
      stopping = true
      await parameters.stop()
      temporaryFiles.stop()
      clearInterval(cleaning)
      // Phones are cut off first, so that each session can end what it has begun while its process still runs.
      io.disconnectSockets(true)
      renderers.endAll()
      serverSessions.endAll()
      await workers.stop()
      connectors.stop()
      // Somebody who is still loading a file could keep the server running for ever.
      http.closeAllConnections()
      await io.close()
      await database.end()
    },
  }
}
