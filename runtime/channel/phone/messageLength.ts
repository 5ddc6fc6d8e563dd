// The cloud cuts off whoever sends too long a message. If the phone sent one all the same, it would do so again with each new
// connection, and nothing else would ever leave.

import { StatusError, TOO_LONG } from '../../errors/statusError'
import type { SyncPorts } from '../sync'

/** Bytes for what stands around the content of a message. */
const AROUND = 4096

/** Fails when this can't be sent at once. */
export function mustFit(ports: SyncPorts, content: unknown): void {
  const length = lengthOf(ports, content)
  if (fits(ports, length)) return
  const [sent, most] = [length, ports.mostBytes!].map((bytes) => (bytes / 1024 / 1024).toFixed(1))
  throw new StatusError(`Too long to be sent at once: ${sent} MB, at most ${most}`, TOO_LONG)
}

/**
 * The content as it can be sent at once. If need be, it lacks what pictures were before others have taken their place: the cloud
 * has them. Fails when that isn't enough.
 */
export function fitting<T>(ports: SyncPorts, content: T): T {
  if (fits(ports, lengthOf(ports, content))) return content
  const shorter = withoutReplaced(content)
  mustFit(ports, shorter)
  return shorter
}

/** In bytes. Nobody counts them where everything fits. */
function lengthOf({ mostBytes }: SyncPorts, content: unknown): number {
  return mostBytes === undefined ? 0 : new TextEncoder().encode(JSON.stringify(content)).length
}

function fits({ mostBytes = Infinity }: SyncPorts, length: number): boolean {
  return length + AROUND <= mostBytes
}

function withoutReplaced<T>(content: T): T {
  const text = JSON.stringify(
    content,
    function leaveOut(this: Record<string, unknown>, name, value: unknown) {
      return name.startsWith('@o.') && isPicture(value) && isPicture(this[name.slice(3)]) ? null : value
    },
  )
  return JSON.parse(text) as T
}

/** Binary columns travel like this. */
function isPicture(value: unknown): boolean {
  return typeof value === 'string' && value.startsWith('data:')
}
