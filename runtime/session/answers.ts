// Answers the HTTP request that a session is handling.

import { bufferToBase64 } from '../../common/buffers'
import type { RestAnswer } from '../../common/hostProtocol'
import type { HostRequest } from '../../common/protocol'
import { isBuffer } from '../../common/values'
import { inBackground } from '../errors/inBackground'
import { File } from '../fs/file'
import type { Session } from './session'

/** A text, bytes, or a file. Any other record or list goes out as JSON. */
export type ResponseBody = string | object

/** A request as the app's `onCommand` gets it. */
export interface AppRequest extends Omit<HostRequest, 'files'> {
  files: File[]
}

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
    options: { ...options, ...(headers && { headers: { ...options?.headers, ...headers } }) },
  })
  session.dttobj.endRequest()
  if (!session.runningSession) forget(session, options?.type === 'file' ? FILE_DELAY : 0)
}

function readAnswer({ application }: Session, code: number, body: ResponseBody): RestAnswer {
  if (typeof body === 'string') return { code, text: body }
  if (isBuffer(body)) return { code, text: bufferToBase64(body), options: { type: 'buffer' } }
  if (!(body instanceof File))
    return { code, text: JSON.stringify(body), options: { headers: { 'content-type': 'application/json' } } }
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
