// Takes the tickets that apps elsewhere leave here over HTTP, with `serverUrl` of their feedback. Nobody knows who sends them, so
// they may only add.

import { inOwnSession } from '../application/serverSessions'
import { PICTURE_UPLOAD } from '../../common/feedback'
import { asRecord, parseJson } from '../../common/values'
import type { File } from '../fs/file'
import { internalType, lastSegment } from '../fs/location'
import type { AppRequest } from '../session/answers'
import type { Session } from '../session/session'
import { kindOf } from './pictures'
import type { Reply, TicketCommand } from './ticket'

const ENDINGS = new Set(['', 'png', 'jpg', 'jpeg', 'webp'])

type Answer = (session: Session, command: TicketCommand, picture: File | null) => Promise<Reply>

export async function answerForwarded(
  session: Session,
  { query, body, files }: AppRequest,
  answer: Answer,
): Promise<void> {
  const send = (code: number, content: unknown): void => session.sendResponse(code, JSON.stringify(content))
  if (!session.feedback.enabled) return send(403, { err: 'Feedback service not enabled' })
  if (query?.msgType === PICTURE_UPLOAD) return send(200, await lend(session, files))
  const sent = typeof body === 'string' ? parseJson(body) : undefined
  const command = asRecord(sent)
  const { op } = command
  const picture = await findLent(session, command.screenshot)
  const { application, device } = session
  // What a visitor's session may do in the database depends on his rights.
  const { res, err } = await inOwnSession(application, (own) => {
    own.device.ipAddress = device.ipAddress
    return answer(own, { ...command, buildformat: 'MOB' }, picture)
  })
  return err === undefined ? send(200, { op, res }) : send(500, { op, err })
}

/** The picture outlives this request, until its ticket comes. The hosting process removes it after a day. */
async function lend(session: Session, files: readonly File[]): Promise<object[]> {
  const lent: object[] = []
  for (const file of files)
    // Its name decides as what it is served until then.
    if (ENDINGS.has(file.extension()) && (await kindOf(file))) {
      session.fs.tempFiles.delete(file)
      lent.push({ _publicUrl: file.publicUrl })
    }
  return lent
}

async function findLent({ fs }: Session, address: unknown): Promise<File | null> {
  if (typeof address !== 'string') return null
  const file = fs.file(lastSegment(address), internalType.temp)
  return file.publicUrl === address && (await file.exists()) ? file : null
}
