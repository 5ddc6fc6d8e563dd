// A record that leaves the cloud and comes back as it was. By its seal every process and host knows it again.

import { createHmac, timingSafeEqual } from 'node:crypto'
import { asRecord, parseObject } from '../../../common/values'

/** What one purpose has sealed says nothing to another. `lasts`: milliseconds. */
export function sealed(purpose: string, record: object, secret: string, lasts: number): string {
  const text = Buffer.from(JSON.stringify({ ...record, until: Date.now() + lasts })).toString('base64url')
  return `${text}.${sealOf(purpose, text, secret)}`
}

/** Undefined for what the cloud has never sealed, or too long ago. `until`: when it ends to hold. */
export function unsealed(
  purpose: string,
  sent: string,
  secret: string,
): (Record<string, unknown> & { readonly until: number }) | undefined {
  const [text = '', seal = ''] = sent.split('.')
  const [given, right] = [Buffer.from(seal), Buffer.from(sealOf(purpose, text, secret))]
  if (given.length !== right.length || !timingSafeEqual(given, right)) return undefined
  const { until, ...record } = asRecord(parseObject(Buffer.from(text, 'base64url').toString()))
  return Number(until) > Date.now() ? { ...record, until: Number(until) } : undefined
}

function sealOf(purpose: string, text: string, secret: string): string {
  return createHmac('sha256', secret).update(`${purpose} ${text}`).digest('base64url')
}
