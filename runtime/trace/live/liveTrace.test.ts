/*
 * Checks what ends up in one request and how its delivered JSON reads as a tree. Fake timers
 * replace the clock as well as the timeouts, so the wait before a delivery can be stepped through
 * to the millisecond. The tests drive the trace as a page would, advance the time and then look at
 * the requests its callback has collected.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { LiveTrace } from './liveTrace'
import { detailsOf, isComplete, readRequest, totalTime, visibleChildren } from './requestTree'
import type { RequestTree, TreeItem } from './requestTree'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Each delivery is also printed, hence the silenced console.
 */
function openTrace(): { trace: LiveTrace; requests: RequestTree[] } {
  const groups = vi.spyOn(console, 'groupCollapsed').mockReturnValue()
  const others = [vi.spyOn(console, 'group').mockReturnValue(), vi.spyOn(console, 'log').mockReturnValue()]
  onTestFinished(() => [groups, ...others].forEach((spy) => spy.mockRestore()))
  const requests: RequestTree[] = []
  const trace = new LiveTrace(
    'app',
    (id) => `design of ${id}`,
    ({ req }) => requests.push(readRequest(req)),
  )
  return { trace, requests }
}

const shown = (node: RequestTree | TreeItem): unknown[] =>
  visibleChildren(node).map((item) => [item.name, ...shown(item)])

test('a tap shows its handler, and in that what it has caused', () => {
  const { trace, requests } = openTrace()
  trace.beginRequest([{ obj: '7', id: 'onClick', content: { x: 1 } }])
  trace.setRequestName('btnInvia.onClick')
  const leave = trace.enter('btnInvia.onClick', 'pid')
  const query = trace.add('r', { name: 'DBVyk query', params: [{ _n: 'SQL', _v: 'select 1' }] })
  trace.add('rs', { objid: query, params: [{ _n: 'Total rows', _v: 1 }] })
  vi.advanceTimersByTime(7)
  trace.add('w', { name: 'Warning' })
  leave()
  trace.endRequest()
  // Entering the handler started the delay at 0 ms, and endRequest restarted it at 7. Delivery is
  // due at 507: nothing at 506, the request one millisecond later.
  vi.advanceTimersByTime(499)
  expect(requests).toEqual([])
  vi.advanceTimersByTime(1)

  const [request] = requests
  expect(request).toMatchObject({
    name: 'btnInvia.onClick',
    items: [{ objid: 'design of 7', msg: '{"x":1}' }, {}, {}, {}, {}, {}],
  })
  expect(shown(request!)).toEqual([['Info: onClick'], ['btnInvia.onClick', ['DBVyk query'], ['Warning']]])
  expect([totalTime(request!), isComplete(request!)]).toEqual([7, true])
  expect(detailsOf(request!, request!.items[2]!)).toEqual({
    name: 'DBVyk query',
    SQL: 'select 1',
    'Total rows': 1,
  })
})

test('what follows soon belongs to the same request, unless that has begun long ago', () => {
  const { trace, requests } = openTrace()
  // The second round joins the first request at 300 ms. Its step restarts the delay, so 'ill' goes
  // out at 800, during the long pause, and the third round opens a new request.
  for (const pause of [300, 4800, 0]) {
    trace.beginRequest([{ id: 'onResize' }])
    trace.add('l', { msg: ['step'] })
    if (pause > 1000) vi.advanceTimersByTime(pause)
    trace.endRequest()
    vi.advanceTimersByTime(300)
  }
  vi.advanceTimersByTime(500)
  expect(requests.map(({ items }) => items.map(({ type }) => type).join(''))).toEqual(['ill', 'il'])
})

test('a handler that ends when its request has been delivered begins no other one', () => {
  const { trace, requests } = openTrace()
  const leave = trace.enter('btnInvia.onClick', 'pid')
  vi.advanceTimersByTime(500)
  // The request went out at 500 ms, so the trace no longer holds the one this handler began in,
  // and its end is dropped.
  leave()
  vi.advanceTimersByTime(500)
  expect(requests.map(({ items }) => items.length)).toEqual([1])
})
