// Takes the records of use that phones send, and passes them on.

import { isRecord, parseJson } from '../../common/values'
import type { AppRequest, Session } from '../../runtime'
import { inOwnSession, sendUsage } from '../../runtime/cloud'
import { perNetwork } from '../library/limits.cloud'

/** Files that phones of one network may send in an hour. */
const maySend = perNetwork('usage', 2000)
const LONGEST = 1024 * 1024

export async function relayUsage(session: Session, { body }: AppRequest): Promise<void> {
  const text = typeof body === 'string' && body.length <= LONGEST ? body : ''
  const records = parseJson(text)
  if (!isRecord(records)) return session.sendResponse(400, '{"message":"These are no records"}')
  const { ipAddress: ip } = session.device
  const isAllowed = await inOwnSession(session.application, (own) => {
    own.device.ipAddress = ip
    return maySend(own)
  })
  if (!isAllowed) return session.sendResponse(429, '{"message":"Too many records"}')
  const { userData } = records
  const sent = { ...records, ...(isRecord(userData) && { userData: { ...userData, ip } }) }
  const { status, text: answer } = await sendUsage(session.application, sent)
  session.sendResponse(status || 502, answer || '{"message":"No answer"}')
}
