// Time stands still in these tests unless they move it.

import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Intake } from './intake'

// Intake reckons with performance.now() and an interval, so both must move only when a test
// advances the clock.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const LONG = 'x'.repeat(900_000)

let heard: string[]

const PIECE = 65_536

/** `send`: this connection sends a message, which arrives piece by piece while the connection is read. */
function join(intake: Intake, name: string): { send: (text: string) => void; state: string[] } {
  const state: string[] = []
  const sent: { text: string; left: number }[] = []
  const socket = new EventEmitter()
  const read = (): void => {
    while (sent[0] && state.at(-1) !== 'paused') {
      const piece = Math.min(sent[0].left, PIECE)
      sent[0].left -= piece
      if (sent[0].left === 0) connection.emit('data', sent.shift()!.text)
      socket.emit('data', Buffer.alloc(piece))
    }
  }
  const note = (what: string) => () => {
    state.push(what)
    // Intake resumes a connection before it hears the last message that waited. Reading at once
    // would let later messages overtake that one.
    if (what === 'resumed') setTimeout(read)
  }
  const connection = Object.assign(new EventEmitter(), {
    request: { socket, websocket: { pause: note('paused'), resume: note('resumed') } },
    close: note('cut'),
  })
  connection.on('data', (text: string) => heard.push(name + text.slice(0, 2)))
  // guard takes over the listeners that exist now, so the one above has to be added first.
  intake.guard(connection)
  return {
    send(text) {
      sent.push({ text, left: text.length })
      read()
    },
    state,
  }
}

beforeEach(() => (heard = []))

test('long messages of many wait for each other, small ones of others for nobody', () => {
  const intake = new Intake()
  const many = Array.from({ length: 10 }, (_, i) => join(intake, `${i}`))
  for (const { send } of many) send(`a${LONG}`)
  // The first piece of 65,536 fits the allowance of 100,000. The second doesn't and pauses the
  // connection, so no message is complete yet.
  expect(heard).toEqual([])
  expect(many[0]!.state[0]).toBe('paused')
  join(intake, 'modest').send('b')
  expect(heard).toEqual(['modestb'])

  vi.advanceTimersByTime(500)
  expect(heard.length).toBeLessThan(5)
  // Its sender has sent nothing else.
  join(intake, 'other').send('c'.repeat(200_000))
  vi.advanceTimersByTime(500)
  expect(heard.indexOf('othercc')).toBeLessThan(8)
  // Ten messages of 900,000 bytes need a little over two seconds at 4,000,000 a second.
  vi.advanceTimersByTime(5000)
  expect(heard).toHaveLength(12)
  expect(many.map(({ state }) => state.at(-1))).toEqual(many.map(() => 'resumed'))
})

test('masses of small messages arrive whole and in their order, no faster than all can be heard', () => {
  const intake = new Intake()
  const { send } = join(intake, '')
  const sent = Array.from({ length: 5000 }, (_, i) => String(i % 90).padStart(2, '0'))
  for (const text of sent) send(text)
  // Each message costs 2,000 and its two bytes, so about 2,000 are heard in a second, besides the
  // 49 that the allowance covers at once.
  vi.advanceTimersByTime(1000)
  expect(heard.length).toBeLessThan(2500)
  vi.advanceTimersByTime(5000)
  expect(heard).toEqual(sent)
})

test('a message with too many values ends its connection unheard', () => {
  const intake = new Intake()
  const { send, state } = join(intake, '')
  send(','.repeat(200_000))
  // The second of four pieces pauses the connection, and the message is complete only with the
  // last, so the cut needs time to pass.
  vi.advanceTimersByTime(5000)
  expect(heard).toEqual([])
  expect(state).toContain('cut')
})
