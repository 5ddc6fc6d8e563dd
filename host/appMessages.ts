// What the host does with the messages of the processes that run the application.

import type { Server } from 'socket.io'
import { msgTypeMap } from '../common/hostProtocol'
import type { BroadcastContent, SentToHost } from '../common/hostProtocol'
import type { Connectors } from './connectors'
import { createDatabase } from './databases'
import type { FirstPage } from './pages/firstPage'
import { log } from './log'
import type { LogLevel } from './log'
import type { Parameters } from './parameters'
import type { Phones } from './sessions/phones'
import type { Renderers } from './sessions/renderers'
import type { RestRequests } from './requests/restRequests'
import type { ServerSessions } from './sessions/serverSessions'
import type { AppWorker } from './processes/worker'
import type { WorkerPool } from './processes/workerPool'

/** Whom the messages are for. */
export interface Receivers {
  /** Carries messages to the other hosts. */
  io: Server
  databaseUrl: string
  workers: WorkerPool
  parameters: Parameters
  phones: Phones
  renderers: Renderers
  serverSessions: ServerSessions
  connectors: Connectors
  rest: RestRequests
  firstPage: FirstPage
  /** Opens the trace of one session. */
  traceLink: (session: string) => string
}

type Handlers = {
  [Type in SentToHost['type']]?: (message: Extract<SentToHost, { type: Type }>, worker: AppWorker) => void
}

const BROADCAST = msgTypeMap.syncBroad

export function appMessages(to: Receivers): (worker: AppWorker, message: SentToHost) => void {
  const { io, workers, phones, renderers, serverSessions } = to
  io.on(BROADCAST, (content: BroadcastContent) => workers.broadcast({ type: BROADCAST, cnt: content }))

  const handlers: Handlers = {
    [msgTypeMap.sync]: ({ sid, id, text }) => phones.deliver(sid.sidsrv, id, text),
    [BROADCAST](message) {
      workers.broadcast(message)
      io.serverSideEmit(BROADCAST, message.cnt)
    },
    [msgTypeMap.processRequest]: ({ sid, cidr, content }) => renderers.deliver(sid, cidr, content),
    [msgTypeMap.cTokenOp]: ({ sid, cnt }) => renderers.addToken(sid, cnt.ctoken),
    [msgTypeMap.deleteSession]({ sid }, worker) {
      renderers.ended(sid)
      serverSessions.ended(sid)
      worker.send({ type: msgTypeMap.deleteChildAppSession, sid })
    },
    [msgTypeMap.serverSession]: ({ cnt }, worker) => serverSessions.handle(worker, cnt),
    [msgTypeMap.sendRestResponse]: (message) => to.rest.answer(message.sid, message),
    [msgTypeMap.firstLookResult]: ({ looks }) => to.firstPage.take(looks),
    [msgTypeMap.changedAppParam]: ({ cnt }) => to.parameters.change(cnt),
    [msgTypeMap.log]: ({ level, message, data, sender }) =>
      log(level as LogLevel, message, { ...data, sender }),
    // A tester waits for whoever reads this.
    [msgTypeMap.notifyFeedbackToConsole]({ cnt: { type, code, trace } }) {
      const news = type === 'addcomment' ? 'has a new comment' : 'has come'
      const happened = typeof trace === 'string' && trace ? `. What had happened: ${to.traceLink(trace)}` : ''
      log('INFO', `Ticket ${String(code)} ${news}${happened}`)
    },
    [msgTypeMap.serverStatus]({ cnt }, worker) {
      const status = { uptime: process.uptime(), sessions: workers.sessions() }
      worker.send({ type: msgTypeMap.serverStatusResult, cnt: { ...cnt, status } })
    },
    [msgTypeMap.cloudConnectorMsg]: ({ cnt }, worker) => to.connectors.ask(worker, cnt),
    [msgTypeMap.createDB]({ dbname }, worker) {
      createDatabase(to.databaseUrl, dbname)
        .then((err) => worker.send({ type: msgTypeMap.createDBresult, dbname, err }))
        .catch((error: unknown) => log('ERROR', `Creating a database failed: ${String(error)}`))
    },
  }
  // All others answer questions that this host never asks.
  const byType = new Map(Object.entries(handlers)) as Map<
    string,
    (message: SentToHost, worker: AppWorker) => void
  >
  return (worker, message) => byType.get(message.type)?.(message, worker)
}
