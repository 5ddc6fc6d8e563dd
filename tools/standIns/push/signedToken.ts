// Reads the signed tokens with which senders prove who they are.

import { verify } from 'node:crypto'
import type { KeyObject } from 'node:crypto'
import { isRecord, parseObject } from '../../../common/values'

export interface TokenContent {
  header: Record<string, unknown>
  claims: Record<string, unknown>
}

/** Null when the token wasn't signed with this key. */
export function readToken(token: string, key: KeyObject): TokenContent | null {
  const [header = '', claims = '', signature = ''] = token.split('.')
  const signed = { key, dsaEncoding: 'ieee-p1363' } as const
  const isSigned = verify(
    'sha256',
    Buffer.from(`${header}.${claims}`),
    signed,
    Buffer.from(signature, 'base64url'),
  )
  const content = { header: readPart(header), claims: readPart(claims) }
  return isSigned && isRecord(content.header) && isRecord(content.claims) ? (content as TokenContent) : null
}

export function secondsNow(): number {
  return Math.trunc(Date.now() / 1000)
}

function readPart(part: string): unknown {
  return parseObject(Buffer.from(part, 'base64url').toString())
}
