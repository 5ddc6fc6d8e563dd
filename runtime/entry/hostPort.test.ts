import { expect, test, vi } from 'vitest'
import type { MessageToHost } from '../../common/hostProtocol'
import { openHostPort } from './hostPort'

const answer = (params: unknown): MessageToHost => ({
  type: 'sync',
  sid: { sidsrv: 'A' },
  cnt: { id: 'msg', params },
})
const LOG: MessageToHost = { type: 'log', level: 'INFO', message: 'x', data: {} }

test('answers of one turn leave together and in order with all else', async () => {
  const written: unknown[] = []
  const port = openHostPort((message, done) => {
    written.push(message)
    done()
  })
  for (const params of [1, 2]) port.send(answer(params))
  expect(written).toEqual([])
  await port.taken!()
  port.send(answer(3))
  port.send(LOG)
  expect(written).toEqual([[answer(1), answer(2)], [answer(3)], LOG])
})

test('an answer that cannot be written harms no other, and its failure is heard of', async () => {
  const written: unknown[] = []
  const failures = vi.spyOn(globalThis, 'queueMicrotask').mockImplementation(() => undefined)
  const port = openHostPort((message, done) => {
    written.push(JSON.parse(JSON.stringify(message)))
    done()
  })
  for (const params of [1, 2n, 3]) port.send(answer(params))
  await port.taken!()
  expect(written).toEqual([answer(1), answer(3)])
  expect(failures).toHaveBeenCalledOnce()
  failures.mockRestore()
})
