/*
 * Checks how `openHostPort` groups and orders what it sends. A fake `write` records each call and
 * reports it done at once, so `sent` holds one entry per write.
 */
import { expect, test, vi } from 'vitest'
import type { MessageToHost, SentToHost } from '../../common/hostProtocol'
import { openHostPort } from './hostPort'

const answer = (params: unknown): MessageToHost => ({
  type: 'sync',
  sid: { sidsrv: 'A' },
  cnt: { id: 'msg', params },
})
const written = (params: number): SentToHost => ({
  type: 'sync',
  sid: { sidsrv: 'A' },
  id: 'msg',
  text: `{"sid":{"sidsrv":"A"},"cnt":{"id":"msg","params":${params}}}`,
})
const LOG: SentToHost = { type: 'log', level: 'INFO', message: 'x', data: {} }

test('answers of one turn leave together and in order with all else', async () => {
  const sent: unknown[] = []
  const port = openHostPort((message, done) => {
    sent.push(message)
    done()
  })
  for (const params of [1, 2]) port.send(answer(params))
  expect(sent).toEqual([])
  await port.taken!()
  port.send(answer(3))
  port.send(LOG)
  // Answer 3 was still waiting when the log entry came. It leaves first, in a list of its own.
  expect(sent).toEqual([[written(1), written(2)], [written(3)], LOG])
})

test('an answer that cannot be written harms no other, and its failure is heard of', async () => {
  const sent: unknown[] = []
  // The failure is thrown in a microtask. Run for real, it would end the test as an uncaught
  // error.
  const failures = vi.spyOn(globalThis, 'queueMicrotask').mockImplementation(() => undefined)
  const port = openHostPort((message, done) => {
    sent.push(message)
    done()
  })
  // `JSON.stringify` throws on the bigint `2n`.
  for (const params of [1, 2n, 3]) port.send(answer(params))
  await port.taken!()
  expect(sent).toEqual([[written(1), written(3)]])
  expect(failures).toHaveBeenCalledOnce()
  failures.mockRestore()
})
