import { once } from 'node:events'
import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import { expect, test, vi } from 'vitest'
import { untilFree } from './takeover'

test('a new server waits for the port of the old one, and fails where it may not listen at all', async () => {
  const old = createServer().listen(0, '127.0.0.1')
  await once(old, 'listening')
  const { port } = old.address() as AddressInfo
  const onWait = vi.fn<() => void>()
  const free = untilFree(port, '127.0.0.1', onWait)
  await expect.poll(() => onWait.mock.calls.length).toBe(1)
  old.close()
  await free
  expect(onWait).toHaveBeenCalledOnce()
  await expect(untilFree(port, '192.0.2.1', onWait)).rejects.toThrow('EADDRNOTAVAIL')
})
