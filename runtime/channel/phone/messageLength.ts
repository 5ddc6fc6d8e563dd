// The cloud cuts off whoever sends too long a message. If the phone sent one all the same, it would do so again with each new
// connection, and nothing else would ever leave.

import { StatusError, TOO_LONG } from '../../errors/statusError'
import type { SyncPorts } from '../sync'

/** Bytes for what stands around the content of a message. */
const AROUND = 4096

/** Fails when this can't be sent at once. */
export function mustFit({ mostBytes }: SyncPorts, content: unknown): void {
  if (mostBytes === undefined) return
  const { length } = new TextEncoder().encode(JSON.stringify(content))
  if (length + AROUND <= mostBytes) return
  const [sent, most] = [length, mostBytes].map((bytes) => (bytes / 1024 / 1024).toFixed(1))
  throw new StatusError(`Too long to be sent at once: ${sent} MB, at most ${most}`, TOO_LONG)
}
