// The application's process on the cloud. The hosting process is its parent and tells it everything else.

import { join } from 'node:path'
import { systemClock } from '../../common/clock'
import type { MessageToApp } from '../../common/hostProtocol'
import { secretsOf } from '../../common/serviceSettings'
import { Application } from '../application/application'
import { cloudSide } from '../channel/cloud/cloudSide'
import { innerSocket } from '../channel/phone/innerSocket'
import { Sync } from '../channel/sync'
import { MysqlPools } from '../database/mysql/connection'
import { mysqlClass } from '../database/mysql/mysql'
import { registerDatabase } from '../database/otherDatabases'
import { separateCallChains } from '../database/postgres/callChainScope'
import { PostgresPools } from '../database/postgres/pools'
import { postgresClass } from '../database/postgres/postgres'
import { OraclePools } from '../database/oracle/connection'
import { oracleClass } from '../database/oracle/oracle'
import { SqlServerPools } from '../database/sqlserver/connection'
import { sqlServerClass } from '../database/sqlserver/sqlServer'
import { HTMLConverter } from '../connectors/htmlConverter'
import { DataMap } from '../dataMaps/dataMap'
import { HOST_DATABASE } from '../feedback/tables'
import { takeTickets } from '../feedback/tickets'
import { offerViewer } from '../feedback/viewer/open.cloud'
import { NodeDriver } from '../fs/node/nodeDriver'
import type { Session } from '../session/session'
import { TraceFiles } from '../trace/files/traceFiles'
import { answerWebApi } from '../web/service/webApi'
import { handleMessage } from './hostLink'
import type { HostedPlatform } from './hostLink'
import { openHostPort } from './hostPort'

/** Milliseconds in which a process that ends may still write its trace. */
const LAST_WRITES = 1000

/** The build puts the app's classes beside this script. */
const CLASSES = new URL('./classes.js', import.meta.url).href

interface AppClasses {
  register(application: Application): void
}

await start()

async function start(): Promise<void> {
  const application = new Application({ offline: false })
  const platform: HostedPlatform = {
    createFileDriver: ({ path, publicUrl }) => new NodeDriver({ rootPath: path, publicUrl }),
    createTraceStore: ({ path, appid, services, workerIdx }) =>
      new TraceFiles({
        folder: join(path, 'files/private/log'),
        name: String(workerIdx),
        appid,
        secrets: services ? secretsOf(services) : [],
        warn: (text) => application.log('WARN', text),
      }),
  }
  application.host = openHostPort()
  separateCallChains(application)
  application.classes.register('Postgres', postgresClass(new PostgresPools()))
  application.classes.register('MySQL', mysqlClass(new MysqlPools()))
  application.classes.register('SQLServer', sqlServerClass(new SqlServerPools()))
  application.classes.register('Oracle', oracleClass(new OraclePools()))
  application.classes.register('DataMap', DataMap)
  application.createSync = (session) => {
    const openSocket = innerSocket(session, (envelope) =>
      handleMessage(application, { type: 'sync', ...envelope }, platform),
    )
    const channel = new Sync(session, { openSocket, clock: systemClock, cloudSide })
    channel.dataStore = application.databaseList[0]
    return channel
  }
  application.answerProgram = answerWebApi
  takeTickets(application)
  registerDatabase(application, 'Postgres', HOST_DATABASE, () => undefined)
  // An application that has tables there names its own instead.
  application.mainDatabase = HOST_DATABASE.name
  offerViewer(application)
  application.printPage = (session, source, options) =>
    new HTMLConverter(session as Session).convertHTML(source, options)
  watchProcess(application)

  const app = (await import(CLASSES)) as AppClasses
  app.register(application)
  await application.classes.loadAll()
  // Until here an error ends the process. It could do nothing without its classes, and would still seem to work.
  process.on('uncaughtException', application.handleException)
  process.on('unhandledRejection', application.handleException)
  // The first message may start a session, so messages are heard only now.
  process.on('message', (message) => handleMessage(application, message as MessageToApp, platform))
}

function watchProcess(application: Application): void {
  // The hosting process gets these signals, too, and tells us when to end. Until then the sessions end their work.
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => undefined)
  process.on('disconnect', () => {
    application.log('DEBUG', 'App Child terminated', 'App.startServerApp')
    const end = (): void => process.exit()
    setTimeout(end, LAST_WRITES)
    Promise.resolve(application.traceStore?.written()).then(end, end)
  })
}
