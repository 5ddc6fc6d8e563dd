// Compares secrets. Only Node.js runs this.

import { createHash, timingSafeEqual } from 'node:crypto'

/** Takes the same time for every wrong text. */
export function isSameSecret(one: string, other: string): boolean {
  const digest = (text: string): Buffer => createHash('sha256').update(text).digest()
  return timingSafeEqual(digest(one), digest(other))
}
