// The ids with which a browser finds its session. They say what the session is for, so that one that was lost with its
// process or its host begins anew for the same.

import { createHmac } from 'node:crypto'
import { isRecord } from '../../common/values'

/** The id of a session's owner. Only a host can have made it, and only for this browser. */
export function ownerId(secret: string, sid: string, browser: string, purpose: string): string {
  // The browser's id is what its cookie says. In a text with blanks, a part of it could pass for the purpose.
  const sealed = JSON.stringify([sid, browser, purpose])
  const seal = createHmac('sha256', secret).update(sealed).digest('base64url')
  return purpose ? `${seal}.${purpose}` : seal
}

export function purposeOf(message: unknown): string {
  const cid = isRecord(message) && typeof message.cid === 'string' ? message.cid : ''
  return cid.includes('.') ? cid.slice(cid.indexOf('.') + 1) : ''
}

/** Who may see something only for a time has its end in the purpose, as `until`. */
export function isOver(purpose: string): boolean {
  const until = new URLSearchParams(purpose).get('until')
  return until !== null && Number(until) < Date.now()
}
