/*
 * Checks what `purge` takes out of waiting updates, and that commands leave the cache in order.
 * Each row of the table gives the waiting commands, the newer list and what must be left. The
 * newer list is only compared and not added, so the expected lists hold waiting commands alone.
 */
import { expect, test } from 'vitest'
import type { ClientCommand } from '../../common/protocol'
import { CommandCache } from './commandCache'

const update = (obj: string, cnt: object): ClientCommand => ({ obj, id: 'updateElement', cnt })
/**
 * The `id` alone makes this a change of the tree; `purge` ignores its element and content.
 */
const insert: ClientCommand = { obj: 'A', id: 'insertBefore', cnt: {} }

function takeAll(cache: CommandCache): ClientCommand[] {
  // `length` is read once, before the first `take` lowers it.
  return Array.from({ length: cache.length }, () => cache.take()!)
}

// In the row with the tree change in the middle, `insert` stands at place 1, so only place 0 may
// lose properties. That update becomes empty and goes, while `value: 2` stays.
test.each<[string, ClientCommand[], ClientCommand[], ClientCommand[]]>([
  [
    'only the properties set again are dropped',
    [update('A', { value: 1, style: 2 }), update('B', { value: 1 })],
    [update('A', { value: 3 })],
    [update('A', { style: 2 }), update('B', { value: 1 })],
  ],
  [
    'of a style only the entries set again are dropped',
    [update('A', { style: { color: 'red', top: 0 } }), update('B', { style: { top: 0 } })],
    [update('A', { style: { top: 1 } }), update('B', { style: 'top: 1px' })],
    [update('A', { style: { color: 'red' } })],
  ],
  ['an update without properties goes', [update('A', { value: 1 })], [update('A', { value: 2 })], []],
  [
    'the echo of an edit stays whole',
    [update('A', { value: 1, clid: { value: '1' } })],
    [update('A', { value: 2 })],
    [update('A', { value: 1, clid: { value: '1' } })],
  ],
  [
    'changes to rows add up',
    [update('A', { data: 1 })],
    [update('A', { data: 2 })],
    [update('A', { data: 1 })],
  ],
  [
    'nothing behind a change of the tree is dropped',
    [update('A', { value: 1 }), insert, update('A', { value: 2 })],
    [update('A', { value: 3 })],
    [insert, update('A', { value: 2 })],
  ],
  [
    'a change of the tree in the new list ends it too',
    [update('A', { value: 1 })],
    [insert, update('A', { value: 3 })],
    [update('A', { value: 1 })],
  ],
  [
    'other commands drop nothing, and inherited names are no properties',
    [update('A', { toString: 1 })],
    [{ obj: 'A', id: 'focus', cnt: { toString: 2 } }, update('A', {})],
    [update('A', { toString: 1 })],
  ],
])('%s', (_name, waiting, incoming, left) => {
  const cache = new CommandCache()
  cache.add(waiting)
  cache.purge(incoming)
  expect(takeAll(cache)).toEqual(left)
})

test('commands leave in order, also when one is put back and more arrive', () => {
  const cache = new CommandCache()
  const commands = Array.from({ length: 9 }, (_, i) => ({ id: String(i) }))
  cache.add(commands.slice(0, 5))
  const first = cache.take()!
  cache.take()
  cache.take()
  // The third `take` made 3 * 2 >= 5 true, so the list was cut to 3 and 4 and starts at place 0.
  // The command therefore goes in by `unshift`.
  cache.putBack({ id: 'again' })
  cache.add(commands.slice(5))
  expect(first.id).toBe('0')
  expect(takeAll(cache).map(({ id }) => id)).toEqual(['again', '3', '4', '5', '6', '7', '8'])
})

test('the records of the sender are left as they came', () => {
  const sent = update('A', { value: 1, style: 2 })
  const cache = new CommandCache()
  cache.add([sent])
  cache.purge([update('A', { value: 2 })])
  // The cache holds this very object, so deleting `value` in place would show here.
  expect(sent.cnt).toEqual({ value: 1, style: 2 })
})
