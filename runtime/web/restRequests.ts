// Gives the app HTTP requests that the hosting process passes on, for its own interface and the web API of its
// documents. For uploads see uploads.ts.

import { PICTURE_UPLOAD } from '../../common/feedback'
import type { HostRequest } from '../../common/protocol'
import { mustLog, textForOthers, toError } from '../errors/exceptions'
import { commands } from '../analytics/server'
import type { AppRequest } from '../session/answers'
import type { Session } from '../session/session'
import { inBackground } from '../errors/inBackground'
import { receivedFiles } from './uploads'

declare module '../application/application' {
  interface Application {
    /** The service for documents. Only the cloud has it. */
    answerProgram?: (session: Session, request: HostRequest) => Promise<void>
    /** Takes what phones record of their use. Only a cloud whose owner wants that has it. */
    relayUsage?: ((session: Session, request: AppRequest) => Promise<void>) | undefined
    /** Takes what testers of apps elsewhere leave here. */
    takeForwarded?: (session: Session, request: AppRequest) => Promise<void>
  }
}

/** Milliseconds after which the hosting process has given an answer of its own. */
const ANSWER_TIME_LIMIT = 60_000

function isAnswered({ application, id, runningSession }: Session): boolean {
  return !runningSession && !application.sessionMap.has(id)
}

/** Whether an app elsewhere leaves a ticket or its picture here, which need no session. */
export function isForwarded({ query }: HostRequest): boolean {
  return query?.msgType === 'feedback' || query?.msgType === PICTURE_UPLOAD
}

/** Gives the request to the app. */
export function handleRestRequest(session: Session, request: HostRequest): void {
  limitTime(session)
  // They go with the session, also when nobody wants them.
  const files = receivedFiles(session, request)
  inBackground(session, async () => {
    const { relayUsage, takeForwarded } = session.application
    const isUsage = request.query?.cmd === commands.send
    const take = isUsage ? relayUsage : isForwarded(request) ? takeForwarded : undefined
    if (!session.onCommand && !take) return session.sendResponse(500, 'REST handler not implemented')
    try {
      if (take) return await take(session, { ...request, files })
      await session.onCommand?.({ ...request, files })
    } catch (thrown) {
      const error = toError(thrown)
      logFailure(session, error)
      if (!isAnswered(session)) session.sendResponse(500, textForOthers(error))
    }
  })
}

/** The app sees the request first and may answer it; otherwise the service for its documents does. */
export function handleWebApiRequest(session: Session, request: HostRequest): void {
  session.isWebApi = true
  limitTime(session)
  const files = receivedFiles(session, request)
  inBackground(session, async () => {
    try {
      await session.onCommand?.({ ...request, files })
      if (isAnswered(session)) return
      if (session.application.answerProgram) await session.application.answerProgram(session, request)
      else session.sendResponse(501, 'There is no web API')
    } catch (thrown) {
      // The answer is on its way, so the failure can only go to the handler for uncaught errors.
      if (isAnswered(session)) throw thrown
      const error = toError(thrown)
      logFailure(session, error)
      session.sendResponse(500, textForOthers(error))
    }
  })
}

function logFailure({ application, logId: sid }: Session, error: Error): void {
  if (mustLog(error))
    application.log('WARN', `App REST exception: ${error.message}`, undefined, { sid, stack: error.stack })
}

/** Ends a session whose only request is never answered. */
function limitTime(session: Session): void {
  const { id, application, runningSession } = session
  if (runningSession) return
  // The timer finds the session by its id, so that it doesn't keep an ended one in memory.
  setTimeout(() => {
    const waiting = application.sessionMap.get(id)
    if (waiting && !waiting.runningSession) waiting.sendResponse(504, 'No answer in time')
  }, ANSWER_TIME_LIMIT)
}
