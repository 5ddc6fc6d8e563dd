// The hosting process: serves the pages and public files, holds the sockets of phones and browsers, takes uploads,
// and runs the application in child processes between which it relays the messages.

import { APP_NAME, msgTypeMap } from '../common/hostProtocol'
import { mkdir } from 'node:fs/promises'
import { createHmac } from 'node:crypto'
import { createServer } from 'node:http'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, resolve } from 'node:path'
import { Server } from 'socket.io'
import type { Socket } from 'socket.io'
import type { BroadcastContent, MessageToApp, MessageToHost } from '../common/hostProtocol'
import { pageSettings, secretsOf } from '../common/serviceSettings'
import { isRecord } from '../common/values'
import { browserOf, cookiesOf, nameBrowser } from './browserCookie'
import { connectHosts, HOST_CONNECTIONS } from './broadcast'
import { createDatabase } from './databases'
import { FirstPage } from './firstPage'
import { Intake } from './intake'
import { hideInLog, log } from './log'
import type { LogLevel } from './log'
import { Parameters, readParameters } from './parameters'
import { Phones } from './phones'
import { sendPublicFile } from './publicFiles'
import type { FileFolder } from './publicFiles'
import { isSame, Renderers } from './renderers'
import { remoteAddressOf } from './remoteAddress'
import { copyResources } from './resourceFiles'
import { RestRequests } from './restRequests'
import { ServerSessions } from './serverSessions'
import type { HostSettings } from './settings'
import { guardSocket, textParser } from './sockets'
import type { AppWorker } from './worker'
import { WorkerPool } from './workerPool'

const PHONE_PAGE = '/index.html'
/** Opens a session that runs here; further browsers join it at the same address. */
const ONLINE_ADDRESS = `/${APP_NAME}`
const ONLINE_PAGE = '/client/index.html'
const APP_ADDRESS = '/app'
const TRACE_ADDRESS = '/trace'
const BROADCAST = 'syncBroad'
/** The session in which the application settles what was left open. */
const HOUSEKEEPING = 'housekeeping'
/** Files come by uploads, and a long message would keep all processes that it passes busy. */
const MOST_MESSAGE_BYTES = 1024 * 1024

export interface Host {
  port: number
  /** The address under which phones and browsers reach it. */
  url: string
  /** Opens the viewer of the trace. */
  traceUrl: string
  stop(): Promise<void>
}

/** Gives true when it has answered the request. Nobody else answers it then. */
export type RequestHandler = (request: IncomingMessage, response: ServerResponse) => Promise<boolean>

/** `first` may answer a request before the host does. */
export async function startHost(
  settings: HostSettings,
  distFolder: string,
  first?: RequestHandler,
): Promise<Host> {
  hideInLog(secretsOf(settings.services))
  const appRoot = join(settings.dataFolder, 'app')
  await mkdir(join(appRoot, 'files/private'), { recursive: true })
  await copyResources(join(distFolder, 'public/resources'), join(appRoot, 'resources'))

  const http = createServer((request, response) => {
    answer(request, response).catch((error: unknown) => {
      // People may leave while a file is still on its way to them.
      if (!hasLeft(error)) log('WARN', `${request.method} ${pathOf(request)} failed: ${String(error)}`)
      response.destroy()
    })
  })
  let stopping = false
  const io = new Server(http, {
    // Phones come back as soon as they are cut off. While the server stops they would only begin what it has to wait
    // for.
    allowRequest: (_request, decide) => decide(null, !stopping),
    // Long polling would need several requests, and a balancer may send each of them to another host.
    transports: ['websocket'],
    maxHttpBufferSize: MOST_MESSAGE_BYTES,
    parser: textParser,
    serveClient: false,
  })
  const intake = new Intake()
  io.engine.on('connection', (connection) => intake.guard(connection))
  const database = await connectHosts(io, settings.databaseUrl)
  const changedParameters = await readParameters(database)
  await new Promise<void>((done, failed) => {
    http.once('error', failed)
    http.listen(settings.port, settings.bind, done)
  })
  // The server now listens. All that answers its first request is made below without a pause.
  const { port } = http.address() as AddressInfo
  const url = settings.publicUrl || `http://localhost:${port}`

  const startValues = {
    ...pageSettings(settings.services, url),
    launcherID: settings.launcherId,
    enableDttTrace: String(settings.trace !== 'off'),
    logDttQueries: String(settings.trace === 'queries'),
  }
  const values = { ...startValues, ...changedParameters }
  const parameters = new Parameters(values, io, database, (cnt) =>
    workers.broadcast({ type: msgTypeMap.changedAppParam, cnt }),
  )
  // Each process also has one connection for its locks by name.
  const connections = Math.floor((settings.databaseConnections - HOST_CONNECTIONS) / settings.workers) - 1
  const firstMessages = (index: number): MessageToApp[] => [
    {
      type: msgTypeMap.connectionDB,
      username: '',
      constring: '',
      remoteDBurls: { DBVyk: settings.databaseUrl },
      limits: { connections: Math.max(1, connections), statementTime: settings.statementTime },
    },
    {
      type: 'initApp',
      sender: 'master',
      appid: APP_NAME,
      name: APP_NAME,
      url,
      online: true,
      path: appRoot,
      publicUrl: url + APP_ADDRESS,
      params: parameters.values,
      services: settings.services,
      workerIdx: index,
    },
  ]
  const workers = new WorkerPool(settings.workers, join(distFolder, 'cloud/app.js'), firstMessages, {
    onMessage: relay,
    onLost(worker) {
      rest.workerLost(worker)
      phones.workerLost(worker)
      serverSessions.workerLost(worker)
      renderers.workerLost(worker)
    },
  })
  const phones = new Phones(workers)
  const serverSessions = new ServerSessions(workers)
  serverSessions.start(HOUSEKEEPING)
  const renderers = new Renderers(workers, ONLINE_ADDRESS, settings.databaseUrl)
  const uploads = {
    folder: join(appRoot, 'files/temp'),
    publicUrl: `${url}${APP_ADDRESS}/files/temp`,
    limit: settings.uploadLimit,
  }
  const findWorker = (sid: string, request: IncomingMessage): AppWorker | undefined =>
    renderers.workerFor(sid, browserOf(request)) ?? phones.worker(sid)
  const rest = new RestRequests(workers, findWorker, uploads, resolve(appRoot))

  io.on('connection', (socket: Socket) => {
    guardSocket(socket)
    const remoteAddress = remoteAddressOf(socket.request, settings.trustProxy)
    phones.accept(socket, remoteAddress)
    renderers.accept(socket, browserOf(socket.request), remoteAddress, cookiesOf(socket.request))
  })
  io.on(BROADCAST, (content: BroadcastContent) => workers.broadcast({ type: BROADCAST, cnt: content }))

  const pageHeaders = {
    // No other site may show the app in a frame of its own and pass for the native shell.
    'content-security-policy': `frame-ancestors 'self' ${settings.shellOrigins}`.trim(),
  }
  // People upload what they like. A browser must not run it as a page of ours.
  const fileHeaders = { 'content-security-policy': 'sandbox' }
  const folders: FileFolder[] = [
    {
      prefix: `${APP_ADDRESS}/files/`,
      root: join(appRoot, 'files'),
      headers: fileHeaders,
      hidden: ['private'],
    },
    { prefix: `${APP_ADDRESS}/resources/`, root: join(appRoot, 'resources'), headers: fileHeaders },
    { prefix: '/', root: join(distFolder, 'public'), headers: pageHeaders },
  ]

  const firstPage = new FirstPage(
    join(distFolder, 'pages'),
    () => workers.leastBusy()?.send({ type: 'firstLook', launcher: settings.launcherId }) ?? false,
    pageHeaders,
  )

  // Whoever can read the server's log may also read what its sessions have done.
  const traceKey = createHmac('sha256', settings.services.cipherKey)
    .update('trace viewer')
    .digest('base64url')

  return {
    port,
    url,
    traceUrl: `${url}${TRACE_ADDRESS}?key=${traceKey}`,
    async stop() {
      stopping = true
      await parameters.stop()
      // Phones are cut off first, so that each session can end what it has begun while its process still runs.
      io.disconnectSockets(true)
      renderers.endAll()
      serverSessions.endAll()
      await workers.stop()
      // Somebody who is still loading a file could keep the server running for ever.
      http.closeAllConnections()
      await io.close()
      await database.end()
    },
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = request.url ?? '/'
    if (!URL.canParse(address, 'http://localhost')) {
      response.writeHead(400).end()
      return
    }
    if (await first?.(request, response)) return
    const { pathname, searchParams } = new URL(address, 'http://localhost')
    if (searchParams.get('mode') === 'rest') {
      await rest.handle(request, response, searchParams, remoteAddressOf(request, settings.trustProxy))
    } else if (request.method !== 'GET' && request.method !== 'HEAD') {
      response.writeHead(405, { allow: 'GET, HEAD' }).end()
    } else if (pathname === ONLINE_ADDRESS || pathname === `${ONLINE_ADDRESS}/`) {
      openOnline(request, response, searchParams)
    } else if (pathname === TRACE_ADDRESS && isSame(searchParams.get('key') ?? '', traceKey)) {
      openOnline(request, response, new URLSearchParams(), 'trace')
    } else if (pathname === '/client/configuration.json') {
      sendConfiguration(request, response)
    } else if (pathname === '/' && (await firstPage.send(request, response))) {
      // The page is on its way.
    } else if (
      !(await sendPublicFile(folders, request, response, pathname === '/' ? PHONE_PAGE : pathname))
    ) {
      response.writeHead(404, { 'content-type': 'text/plain; charset=utf-8' }).end('Not found')
    }
  }

  /** The page reads its ids from the cookies and deletes them. */
  function openOnline(
    request: IncomingMessage,
    response: ServerResponse,
    query: URLSearchParams,
    purpose?: string,
  ): void {
    const { browser, cookie } = nameBrowser(request, url.startsWith('https:'))
    const { sid, cid } = renderers.admit(browser, query.get('sid'), query.get('ctoken'))
    if (purpose) renderers.purposes.set(sid, purpose)
    const ids = [`sid=${sid}`, `cid=${cid}`].map((id) => `${id}; Path=/client; SameSite=Strict`)
    response
      .writeHead(302, { location: ONLINE_PAGE, 'set-cookie': [cookie, ...ids], 'cache-control': 'no-store' })
      .end()
  }

  /** Gives a plain browser the configuration that a phone gets from its shell. */
  function sendConfiguration({ headers }: IncomingMessage, response: ServerResponse): void {
    // Unless an address is set, the browser goes on with the one that it knows: this machine may have several.
    const known = `http://${headers.host}`
    const origin = settings.publicUrl || (URL.canParse(known) ? new URL(known).origin : url)
    const configuration = {
      launcherID: settings.launcherId,
      syncServerUrl: origin,
      ...pageSettings(settings.services, origin),
    }
    response.writeHead(200, { 'content-type': 'application/json', 'cache-control': 'no-cache' })
    response.end(JSON.stringify(configuration))
  }

  function relay(worker: AppWorker, message: MessageToHost): void {
    switch (message.type) {
      case 'sync':
        phones.deliver(message.sid.sidsrv, message.cnt)
        return
      case 'syncBroad':
        workers.broadcast(message)
        io.serverSideEmit(BROADCAST, message.cnt)
        return
      case msgTypeMap.changedAppParam:
        parameters.change(message.cnt)
        return
      case msgTypeMap.cloudConnectorMsg:
        refuseConnector(worker, message.cnt)
        return
      case msgTypeMap.serverStatus:
        worker.send({
          type: msgTypeMap.serverStatusResult,
          cnt: { ...message.cnt, status: { uptime: process.uptime(), sessions: workers.sessions() } },
        })
        return
      case msgTypeMap.processRequest:
        renderers.deliver(message.sid, message.cidr, message.content)
        return
      case msgTypeMap.firstLookResult:
        firstPage.take(message.looks)
        return
      case 'rest':
        rest.answer(message.sid, message)
        return
      case msgTypeMap.cTokenOp:
        renderers.addToken(message.sid, message.cnt.ctoken)
        return
      case msgTypeMap.deleteSession:
        renderers.ended(message.sid)
        serverSessions.ended(message.sid)
        worker.send({ type: msgTypeMap.deleteChildAppSession, sid: message.sid })
        return
      case 'serverSession':
        serverSessions.handle(worker, message.cnt)
        return
      case 'log':
        log(message.level as LogLevel, message.message, { ...message.data, sender: message.sender })
        return
      case msgTypeMap.createDB:
        createDatabase(settings.databaseUrl, message.dbname)
          .then((err) => worker.send({ type: msgTypeMap.createDBresult, dbname: message.dbname, err }))
          .catch((error: unknown) => log('ERROR', `Creating a database failed: ${String(error)}`))
        return
      default:
        // These answer questions that this host never asks.
        return
    }
  }
}

/**
 * No connector to remote files and databases can join this server. Whoever asks for one is told at once, so that he
 * doesn't wait.
 */
function refuseConnector(worker: AppWorker, { conn, data }: Record<string, unknown>): void {
  if (!isRecord(data) || data.cbid === undefined) return
  const { cbid, fs, plugin, app, sid } = data
  const error = `Cloud connector ${String(conn)} is not connected`
  worker.send({
    type: msgTypeMap.cloudConnectorMsg,
    cnt: { type: 'response', cbid, fs, plugin, app, sid, data: { error } },
  })
}

function hasLeft(error: unknown): boolean {
  return isRecord(error) && error.code === 'ERR_STREAM_PREMATURE_CLOSE'
}

function pathOf(request: IncomingMessage): string {
  // The query holds session ids, which have no place in a log.
  return (request.url ?? '').split('?')[0]!
}
