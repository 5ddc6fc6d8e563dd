// Answers HTTP requests that the hosting process passes on, for the app's own interface and the web API of its
// documents. For uploads see uploads.ts.

import { bufferToBase64 } from '../../common/buffers'
import type { Bytes } from '../../common/buffers'
import type { RestAnswer } from '../../common/hostProtocol'
import type { HostRequest } from '../../common/protocol'
import type { AnyClass } from '../application/classRegistry'
import { File } from '../fs/file'
import { mustLog, textForOthers, toError } from '../application/exceptions'
import type { Session } from '../session/session'
import { inBackground } from '../application/inBackground'
import { receivedFiles } from './uploads'

export type ResponseBody = string | Bytes | File

/** A request as the app's `onCommand` gets it. */
export interface AppRequest extends Omit<HostRequest, 'files'> {
  files: File[]
}

/** What a document class offers to the web API. */
interface WebApiClass {
  webApiService?: new (session: Session) => { processRequest(request: HostRequest): unknown }
}

/** Milliseconds after which the hosting process has given an answer of its own. */
const ANSWER_TIME_LIMIT = 60_000
/** Milliseconds in which the hosting process opens the file that it answers with. */
const FILE_DELAY = 10_000

export function sendResponse(
  session: Session,
  code: number,
  body: ResponseBody,
  headers?: Record<string, string>,
): void {
  const { text, code: status, options } = readAnswer(session, code, body)
  session.application.sendToHost({
    type: 'rest',
    sid: session.id,
    code: status,
    text,
    options: { ...options, ...(headers && { headers }) },
  })
  session.dttobj.endRequest()
  if (!session.runningSession) forget(session, options?.type === 'file' ? FILE_DELAY : 0)
}

function readAnswer({ application }: Session, code: number, body: ResponseBody): RestAnswer {
  if (typeof body === 'string') return { code, text: body }
  if (!(body instanceof File)) return { code, text: bufferToBase64(body), options: { type: 'buffer' } }
  const path = body.getFullPath()
  if (path !== null) return { code, text: path, options: { type: 'file' } }
  const filePath = body.path
  application.log('WARN', 'Error reading fullPath of the file: it has none', undefined, { filePath })
  return { code: 500, text: 'The file could not be read' }
}

/**
 * The session was opened for this request. Its temporary files are deleted with it, and the answer may be one of them.
 */
function forget(session: Session, delay: number): void {
  session.application.deleteSession(session.id)
  inBackground(session, async () => {
    if (delay > 0) await session.sleep(delay)
    await session.terminate({ force: true })
  })
}

function isAnswered({ application, id, runningSession }: Session): boolean {
  return !runningSession && !application.sessionMap.has(id)
}

/** Gives the request to the app. */
export function handleRestRequest(session: Session, request: HostRequest): void {
  limitTime(session)
  inBackground(session, async () => {
    if (!session.onCommand) return session.sendResponse(500, 'REST handler not implemented')
    try {
      await session.onCommand({ ...request, files: receivedFiles(session, request) })
    } catch (thrown) {
      const error = toError(thrown)
      logFailure(session, error)
      if (!isAnswered(session)) session.sendResponse(500, textForOthers(error))
    }
  })
}

/** The app sees the request first and may answer it; otherwise the service of the document class does. */
export function handleWebApiRequest(session: Session, request: HostRequest): void {
  session.isWebApi = true
  limitTime(session)
  inBackground(session, async () => {
    try {
      await session.onCommand?.({ ...request, files: receivedFiles(session, request) })
      if (isAnswered(session)) return
      const asked: (AnyClass & WebApiClass) | undefined = session.application.classes.get(request.class ?? '')
      if (!asked?.webApiService) {
        session.sendResponse(500, `There is no web API for ${request.class}`)
        return
      }
      await new asked.webApiService(session).processRequest(request)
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
