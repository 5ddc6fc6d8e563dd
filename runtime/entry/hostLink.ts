// Handles the messages of the hosting process that runs the application on the cloud.

import { msgTypeMap } from '../../common/hostProtocol'
import type { AppSettings, MessageToApp } from '../../common/hostProtocol'
import type { Application } from '../application/application'
import { removeOldPictures } from '../feedback/pictures'
import type { FileDriver } from '../fs/driver'
import { FS } from '../fs/fs'
import { toError } from '../errors/exceptions'
import { takeHostParameter } from '../session/parameters'
import { inBackground } from '../errors/inBackground'
import type { TraceStore } from '../trace/items'
import { processAppMessage } from './messageIntake'

/** What the entry module provides, because it isn't the same everywhere. */
export interface HostedPlatform {
  createFileDriver(settings: AppSettings): FileDriver
  /**
   * Without it the application has no trace store, and a request to delete old traces passes over
   * that step.
   */
  createTraceStore?(settings: AppSettings): TraceStore
}

type Handlers = {
  /**
   * Ties each handler to the message of its own type. Types may be left out, and `handleMessage`
   * then drops their messages.
   */
  [Type in MessageToApp['type']]?: (
    application: Application,
    message: Extract<MessageToApp, { type: Type }>,
    platform: HostedPlatform,
  ) => unknown
}

const HANDLERS: Handlers = {
  initApp: initialise,
  [msgTypeMap.connectionDB](application, { username, constring, remoteDBurls, mainDBurl, limits }) {
    const { mainDatabase } = application
    application.username = username
    application.defaultConString = constring
    // The main database comes last and wins over an entry of the same name: with `Shop` as main
    // database, `{ Shop: 'a', X: 'b' }` and the main URL `c` give `{ Shop: 'c', X: 'b' }`. If its
    // name or URL is missing, nothing is added.
    application.remoteDBurls = {
      ...remoteDBurls,
      ...(mainDatabase && mainDBurl && { [mainDatabase]: mainDBurl }),
    }
    application.databaseLimits = limits
  },
  appmsg: processAppMessage,
  sync: handleSync,
  syncBroad: handleSyncBroad,
  [msgTypeMap.deleteChildAppSession]: handleDeleteChildApp,
  // The host's options decide how the sessions end. The other endings in this file set `force`
  // themselves.
  terminate(application, { options }) {
    for (const session of application.sessionMap.values())
      inBackground(session, () => session.terminate(options))
  },
  [msgTypeMap.changedAppParam]: (application, { cnt }) => takeHostParameter(application, cnt),
  [msgTypeMap.deviceMsg](application, { cnt }) {
    application.phDeviceConnected = cnt
  },
  eval: runCode,
  async [msgTypeMap.install](application, { cnt }) {
    // Older hosts send no content. They want the databases updated, too.
    const err = !cnt || cnt.updateDB ? await application.schemas.update() : undefined
    // `update` returns its error, and `undefined` stands for success. A host that asks for no
    // update gets the application's information at once.
    application.sendToHost({
      type: msgTypeMap.installResult,
      cnt: err ? { err } : { appinfo: application.info },
    })
  },
  async [msgTypeMap.testStart](application, { cnt }) {
    const err = await application.schemas.update()
    // `testAutoId` goes back unchanged, so the host can tell which test the answer belongs to.
    // `err` is undefined when the update worked.
    application.sendToHost({ type: msgTypeMap.testStartResult, cnt: { err, testAutoId: cnt?.testAutoId } })
  },
  // Settles the promises of all who asked for this database. With `err` they are rejected.
  [msgTypeMap.createDBresult]: (application, { dbname, err }) =>
    application.databaseCreation.answer(dbname, err),
  [msgTypeMap.cloudConnectorMsg]: (application, { cnt }) =>
    application.hostQuestions.handleCloudConnectorMsg(cnt),
  [msgTypeMap.serverStatusResult]: (application, { cnt }) =>
    application.hostQuestions.handleServerStatusResult(cnt),
  async [msgTypeMap.deleteTraceFiles](application, { cnt }) {
    const before = cnt?.beforeDate
    let err: string | undefined
    try {
      // Both run at the same time. When one fails, the other isn't stopped, and the host hears of
      // the first failure only. Without a date, `clean` gets `undefined` instead of an invalid
      // date.
      await Promise.all([
        application.traceStore?.clean(before === undefined ? undefined : new Date(before)),
        application.fileDriver && removeOldPictures(new FS(application.fileDriver)),
      ])
    } catch (error) {
      err = toError(error).message
      application.log('WARN', `Old files stay: ${err}`)
    }
    // Outside the `try`, so the host gets its answer after a failure, too.
    application.sendToHost({ type: msgTypeMap.deleteTraceFilesResult, err })
  },
  [msgTypeMap.getStatus](application) {
    const sessions = [...application.sessionMap.keys()].sort()
    application.sendToHost({ type: msgTypeMap.getStatusResult, cnt: { sessions } })
  },
  async [msgTypeMap.firstLook](application, { launcher }) {
    const looks = await application.firstLook?.(launcher)
    // Answers even when the application has no `firstLook`. `looks` is then undefined.
    application.sendToHost({ type: msgTypeMap.firstLookResult, looks })
  },
  // Not among the messages of visitors, so it is answered while a long database update runs.
  [msgTypeMap.watchdogRequest]: (application) =>
    application.sendToHost({ type: msgTypeMap.watchdogResponse }),
}

/** These wait in their order while databases are brought up to date. */
const OF_VISITORS: ReadonlySet<string> = new Set(['appmsg', 'sync'])

/** Messages of other kinds are ignored. */
export function handleMessage(
  application: Application,
  message: MessageToApp,
  platform: HostedPlatform,
): void {
  // Own keys only: a type such as `constructor` would otherwise find a function that every object
  // inherits.
  if (!Object.hasOwn(HANDLERS, message.type)) return
  const { running } = application.schemas
  if (running && OF_VISITORS.has(message.type)) {
    // The message takes the whole way again afterwards, so it waits once more if another update
    // runs by then. Callbacks of one promise run in the order in which they were added, which
    // keeps the messages in their order.
    inBackground({ id: '', application }, () =>
      running.then(() => handleMessage(application, message, platform)),
    )
    return
  }
  // The type system can't see that the handler found under `message.type` fits this very message.
  // The table's type has ensured it.
  const handle = HANDLERS[message.type] as (...parameters: unknown[]) => unknown
  inBackground({ id: '', application }, () => handle(application, message, platform))
}

/**
 * Has to come before messages that need files, services or parameters. `parentType`, set here,
 * later decides whether `runCode` accepts code.
 */
function initialise(application: Application, settings: AppSettings, platform: HostedPlatform): void {
  const { info } = application
  application.parentType = settings.sender
  application.id = settings.appid
  application.serverUrl = settings.url
  application.name = settings.name
  application.params = settings.params
  application.services = settings.services
  application.fileDriver = platform.createFileDriver(settings)
  application.traceStore = platform.createTraceStore?.(settings) ?? null
  // The last part of the path: `/apps/be` gives `be`. A path that ends with a slash would give an
  // empty name.
  info.appName = settings.path.split('/').at(-1) ?? ''
  // Under any other parent the log keeps its writer, and `workerIdx` stays as it was.
  if (settings.sender !== 'master') return
  info.workerIdx = settings.workerIdx
  application.logWriter = (entry) => application.sendToHost({ type: 'log', ...entry })
}

/** Handles a message of a phone's channel. The phone's session lives from connect to disconnect. */
async function handleSync(
  application: Application,
  message: Extract<MessageToApp, { type: 'sync' }>,
): Promise<void> {
  const { sid, cnt, request } = message
  // The session of a preview exists before the channel, and stays after it.
  const isOwn = !sid.febe
  // Only the `connect` of a phone's own channel creates a session. Everything else, including the
  // `connect` of a preview, must find one.
  const session =
    cnt.id === 'connect' && isOwn
      ? application.createSession(sid.sidsrv)
      : application.sessionMap.get(sid.sidsrv)
  if (!session) {
    application.log('WARN', "Can't handle SYNC message: session not found", 'App.handleSync', { id: cnt.id })
    return
  }
  // Set before the channel gets the message, so that commands started by it already see the
  // address.
  if (request?.remoteAddress) session.device.ipAddress = request.remoteAddress
  try {
    // For `disconnect`, the end below waits for this promise, so running commands can finish
    // first.
    await session.sync?.onProxyMessage(message)
  } finally {
    // In `finally`, because the session of a closed channel has to end even if its last message
    // failed.
    if (cnt.id === 'disconnect' && isOwn) {
      // Leaves the map before it terminates. Messages that arrive meanwhile no longer find a
      // session that is ending.
      application.deleteSession(session.id)
      inBackground(session, () => session.terminate({ force: true }))
    }
  }
}

/**
 * Passes a message on to all sessions but its sender. The comparison with `false` is strict on
 * purpose: a session without a channel yields `undefined` and is left out, just like one whose
 * channel says that the message is for others.
 */
function handleSyncBroad(
  application: Application,
  { cnt }: Extract<MessageToApp, { type: 'syncBroad' }>,
): void {
  // A message may concern few of thousands of phones, so the others cost no more than this question.
  for (const session of application.sessionMap.values())
    if (session.id !== cnt.sid && session.sync?.isForOthers(cnt.msg) === false)
      inBackground(session, () => session.sync?.handleMessage(cnt.msg))
}

function handleDeleteChildApp(application: Application, { sid }: { sid: string }): void {
  const session = application.sessionMap.get(sid)
  if (!session) {
    // The log gets only the first eight characters of the id.
    const mark = { sid: sid.slice(0, 8) }
    application.log(
      'WARN',
      'Session not found during deleteChildAppSession from session (5)',
      undefined,
      mark,
    )
    return
  }
  application.log('DEBUG', 'Terminate child session (5)', undefined, { sid: session.logId })
  // The same order as for a phone that disconnects: first out of the map, then the end in the
  // background.
  application.deleteSession(sid)
  inBackground(session, () => session.terminate({ force: true }))
}

/** A development environment builds the app in this process by sending its code. */
function runCode(
  application: Application,
  { cnt: { id, text } }: Extract<MessageToApp, { type: 'eval' }>,
): void {
  try {
    // Thrown inside the `try`, so a refusal reaches the sender as an `evalResult` with an error,
    // like a failure of the code itself.
    if (application.parentType !== 'ide') throw new Error('Only a development environment may send code')
    // oxlint-disable-next-line typescript/no-implied-eval -- running it is what the message is for
    new Function('App', text)(application)
    // Says only that the code ran to its end without throwing. What it returns is neither sent nor
    // awaited.
    application.sendToHost({ type: 'evalResult', cnt: { id, result: 'OK' } })
  } catch (thrown) {
    const { message } = toError(thrown)
    application.log('DEBUG', `Error while building the app (eval): ${message}`)
    application.sendToHost({ type: 'evalResult', cnt: { id, error: message } })
  }
}
