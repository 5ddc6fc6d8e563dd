// Makes the signed tokens by which push services recognise the sender.

import { sign } from 'node:crypto'

/** Throws when the text is no private key. */
export function signedToken(
  algorithm: 'ES256' | 'RS256',
  header: Record<string, string>,
  claims: Record<string, string | number>,
  privateKey: string,
): string {
  const content = [{ alg: algorithm, ...header }, claims]
    .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
    .join('.')
  return `${content}.${signatureOf(content, privateKey).toString('base64url')}`
}

/** The present time in the unit of tokens, seconds. */
export function tokenTime(): number {
  return Math.trunc(Date.now() / 1000)
}

function signatureOf(content: string, privateKey: string): Buffer {
  try {
    return sign('sha256', Buffer.from(content), { key: privateKey, dsaEncoding: 'ieee-p1363' })
  } catch {
    // The original error could hold a part of the key.
    throw new Error('The signing key for push messages is not usable')
  }
}
