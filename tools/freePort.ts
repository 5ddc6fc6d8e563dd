import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'

/** A port for a program that must be told one. Another program may take it first, so whoever starts it tries again then. */
export async function freePort(): Promise<number> {
  const probe = createServer()
  await new Promise<void>((resolve) => probe.listen(0, '127.0.0.1', resolve))
  const { port } = probe.address() as AddressInfo
  await new Promise((resolve) => probe.close(resolve))
  return port
}
