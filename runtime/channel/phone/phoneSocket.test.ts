import { once } from 'node:events'
import { createServer } from 'node:net'
import type { AddressInfo, Socket } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { openPhoneSocket } from './phoneSocket'
import type { SocketEnd } from './phoneSocket'

test('an attempt that is given up leaves no connection, for which a browser would hold back the next one', async () => {
  const silent = createServer()
  onTestFinished(() => void silent.close())
  silent.listen(0, '127.0.0.1')
  await once(silent, 'listening')
  const { port } = silent.address() as AddressInfo
  const connection = once(silent, 'connection') as Promise<[Socket]>
  const end = new Promise<SocketEnd>((resolve) => {
    openPhoneSocket(`http://127.0.0.1:${port}`, 300, {
      onUp: () => undefined,
      onEnvelope: () => undefined,
      onEnd: resolve,
    })
  })
  const [socket] = await connection
  socket.resume()
  const closed = once(socket, 'close')
  expect(await end).toEqual({ reason: 'timeout' })
  await closed
})
