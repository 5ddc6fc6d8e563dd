// The hosting process: serves the pages and public files, holds the sockets of phones and browsers, takes uploads,
// and runs the application in child processes between which it relays the messages.

import { mkdir } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { IncomingMessage, Server } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { join } from 'node:path'
import { secretsOf } from '../common/serviceSettings'
import { answerBy } from './addresses'
import type { Address } from './addresses'
import { readAnswers } from './answers'
import { runApplication } from './application'
import { connectHosts, connectionLimit } from './broadcast'
import { mustBeSameKey } from './cipherKey'
import { keptTexts } from './pages/keptTexts'
import { hideInLog, logDebugEntries } from './log'
import { onlineSessions } from './sessions/onlineSessions'
import { pagePolicy } from './pages/pagePolicy'
import { readParameters } from './parameters'
import { APP_ADDRESS, publicFiles, publicFolders } from './pages/publicFiles'
import { hasOwnName, isFromOtherSite, onlyUnderOwnName } from './otherSites'
import { addressReader } from './remoteAddress'
import { copyResources } from './pages/resourceFiles'
import { mustBeUsable } from './settings'
import type { HostSettings } from './settings'
import { requestPace } from './limits/requestPace'
import { MOST_ARRIVING, openSockets } from './limits/sockets'
import { mostConnections, sendConfiguration } from './startValues'
import { webApi } from './requests/webApi'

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
  const appRoot = await prepareFolders(settings, distFolder)

  const http = createServer((request, response) => answer(request, response))
  let stopping = false
  const addressOf = addressReader(settings.trustProxy)
  const lines = new Set<Socket>()
  http.on('connection', (line) => {
    lines.add(line)
    line.once('close', () => lines.delete(line))
  })
  const io = openSockets(http, (request) => !stopping && isWelcome(settings, request), addressOf)
  const database = await connectHosts(io, settings.databaseUrl)
  await mustBeSameKey(database, settings.services.cipherKey)
  const changedParameters = await readParameters(database)
  const say = await readAnswers(distFolder)
  const connections = `Database connections: up to ${mostConnections(settings)} of ${await connectionLimit(database)} are for this host`
  const port = await listen(http, settings)

  // The server now listens. All that answers its first request is made below without a pause.
  const url = settings.publicUrl || `http://localhost:${port}`
  const isSecure = url.startsWith('https:')
  const pageHeaders = pagePolicy(settings, url)
  const application = runApplication(settings, {
    http,
    io,
    database,
    place: { url, appRoot, publicUrl: url + APP_ADDRESS },
    distFolder,
    pageHeaders,
    say,
    addressOf,
    changedParameters,
  })
  const { workers, renderers, rest, firstPage, traceViewer } = application
  const answer = answerBy([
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
    onlineSessions(renderers, isSecure),
    traceViewer.address,
    keptTexts(isSecure),
    { path: '/client/configuration.json', answer: (visit) => sendConfiguration(settings, url, visit) },
    { path: '/', answer: ({ request, response }) => firstPage.send(request, response) },
    publicFiles(publicFolders(appRoot, join(distFolder, 'public'), pageHeaders), addressOf),
  ])

  return {
    port,
    url,
    connections,
    traceLink: (session) => traceViewer.link(session),
    renewPages: () => firstPage.readAgain(),
    renewApp: () => workers.renew(),
    async stop() {
      stopping = true
      await application.stop()
      // Somebody who is still loading a file could keep the server running for ever, and a phone that is asleep for half a
      // minute: it doesn't answer the farewell.
      for (const line of lines) line.destroy()
      await io.close()
      await database.end()
    },
  }
}

/** Gives the folder of the app's files. */
async function prepareFolders({ dataFolder }: HostSettings, distFolder: string): Promise<string> {
  const appRoot = join(dataFolder, 'app')
  await mustBeUsable(dataFolder)
  await mkdir(join(appRoot, 'files/private'), { recursive: true })
  await copyResources(join(distFolder, 'public/resources'), join(appRoot, 'resources'))
  return appRoot
}

/** Whether a socket may come with this request. */
function isWelcome({ development, publicUrl }: HostSettings, request: IncomingMessage): boolean {
  return !development || (hasOwnName(request, publicUrl) && !isFromOtherSite(request, publicUrl))
}

/** Gives the port. */
async function listen(http: Server, { port, bind }: HostSettings): Promise<number> {
  await new Promise<void>((done, failed) => {
    http.once('error', failed)
    http.listen({ port, host: bind, backlog: MOST_ARRIVING }, done)
  })
  return (http.address() as AddressInfo).port
}
