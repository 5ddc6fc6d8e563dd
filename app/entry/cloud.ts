// Starts the application's process on the cloud. The hosting process is its parent and tells it everything else.

import { hostname } from 'node:os'
import { join } from 'node:path'
import type { MessageToApp } from '../../common/hostProtocol'
import { secretsOf } from '../../common/serviceSettings'
import { Application } from '../../runtime/application/application'
import { defineDBVyk } from '../tables/dbVyk'
import { describeApplication } from '../describeApplication'
import { separateCallChains } from '../../runtime/database/postgres/callChainScope'
import { PostgresPools } from '../../runtime/database/postgres/pools'
import { postgresClass } from '../../runtime/database/postgres/postgres'
import { DataMap } from '../../runtime/dataMaps/dataMap'
import { NodeDriver } from '../../runtime/fs/node/nodeDriver'
import { handleMessage } from '../../runtime/entry/hostLink'
import type { HostedPlatform } from '../../runtime/entry/hostLink'
import { systemClock } from '../../runtime/channel/clock'
import { cloudSide } from '../../runtime/channel/cloud/cloudSide'
import { innerSocket } from '../../runtime/channel/phone/innerSocket'
import { Sync } from '../../runtime/channel/sync'
import { TraceFiles } from '../../runtime/trace/traceFiles'
import { openHostPort } from './hostPort'

/** The build puts the app's classes beside this script. */
const CLASSES = new URL('./classes.js', import.meta.url).href

const application = new Application({ offline: false })
const platform: HostedPlatform = {
  createFileDriver: ({ path, publicUrl }) => new NodeDriver({ rootPath: path, publicUrl }),
  createTraceStore: ({ path, appid, services, workerIdx }) =>
    new TraceFiles({
      folder: join(path, 'files/private/log'),
      // Hosts behind one balancer share the folder, and each counts its processes from 0.
      index: `-${hostname()}-${workerIdx}`,
      appid,
      secrets: services ? secretsOf(services) : [],
      warn: (text) => application.log('WARN', text),
    }),
}

application.host = openHostPort()

separateCallChains(application)
application.classes.register('DBVyk', defineDBVyk(postgresClass(new PostgresPools())))
describeApplication(application)
application.classes.register('DataMap', DataMap)
application.createSync = (session) => {
  const openSocket = innerSocket(session, (envelope) =>
    handleMessage(application, { type: 'sync', ...envelope }, platform),
  )
  const channel = new Sync(session, { openSocket, clock: systemClock, cloudSide })
  channel.dataStore = 'DBVyk'
  return channel
}

process.on('uncaughtException', application.handleException)
process.on('unhandledRejection', application.handleException)
// The hosting process gets these signals, too, and tells us when to end. Until then the sessions end their work.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => undefined)
process.on('disconnect', () => {
  application.log('DEBUG', 'App Child terminated', 'App.startServerApp')
  process.exit()
})

const app = (await import(CLASSES)) as { register(application: Application): void }
app.register(application)
await application.classes.loadAll()
// The first message may start a session, so messages are heard only now.
process.on('message', (message) => handleMessage(application, message as MessageToApp, platform))
