/*
 * Writes through the log while the console is replaced, and judges it by the lines that would have
 * been printed. The counts of a minute belong to the log's module and outlive a test, so the tests
 * that flood it each set the clock to a minute of their own. What was left out is told only before
 * the first entry of another minute, so whoever looks for that summary moves the clock on and
 * writes once more. The last test needs a process of its own.
 */
import { execFileSync } from 'node:child_process'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { hideInLog, log, logDebugEntries, outliveLostEntries } from './log'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('whoever causes entries without end does not fill the disk, and the log says what is missing', () => {
  vi.useFakeTimers({ now: new Date('2026-01-05T10:00:00Z') })
  const written = vi.spyOn(console, 'log').mockImplementation(() => undefined)
  // Each entry is cut to 10,000 characters. Two of them fit into the 20,000 for a beginning, so
  // 200 beginnings could bring 400 entries, but the million for the minute is full after the first
  // 100. The other 900 are left out.
  for (let i = 0; i < 1000; i++) log('WARN', `${i % 200}: ${'x'.repeat(100_000)}`)
  const size = written.mock.calls.join('').length
  expect(size).toBeGreaterThan(500_000)
  expect(size).toBeLessThan(1_100_000)
  const leftOut = 1000 - written.mock.calls.length
  vi.setSystemTime(new Date('2026-01-05T10:01:00Z'))
  log('INFO', 'The server stops')
  expect(written.mock.calls.slice(-2).join()).toMatch(
    new RegExp(`${leftOut} entries .* left out.*The server stops`),
  )
})

test('entries that begin alike leave room for the others', () => {
  vi.useFakeTimers({ now: new Date('2026-01-05T12:00:00Z') })
  const written = vi.spyOn(console, 'log').mockImplementation(() => undefined)
  // All share the beginning before the colon. The first 628 entries have 19,986 characters
  // together, the next would pass 20,000, and so 9372 are left out.
  for (let i = 0; i < 10_000; i++) log('WARN', `Request not received: ${i}`)
  expect(written.mock.calls.join('').length).toBeLessThan(50_000)
  log('WARN', 'The disk is full')
  expect(written.mock.lastCall?.[0]).toContain('The disk is full')
  vi.setSystemTime(new Date('2026-01-05T12:01:00Z'))
  log('INFO', 'The server stops')
  expect(written.mock.calls.at(-2)?.[0]).toMatch(/left out, mostly 9\d+ × "WARN - Request not received"$/)
})

test('whoever begins each entry in another way fills no memory', () => {
  vi.useFakeTimers({ now: new Date('2026-01-05T13:00:00Z') })
  const written = vi.spyOn(console, 'log').mockImplementation(() => undefined)
  // The first 500 beginnings are counted by name, the later 500 entries together as "others". Only
  // 100 entries fit into the minute, so 400 names have one loss each and "others" leads with 500.
  for (let i = 0; i < 1000; i++) log('WARN', `${i}: ${'x'.repeat(100_000)}`)
  vi.setSystemTime(new Date('2026-01-05T13:01:00Z'))
  log('INFO', 'The server stops')
  expect(written.mock.calls.at(-2)?.[0]).toContain('mostly 500 × "others"')
})

test("phones don't push the server's own errors out of the log", () => {
  vi.useFakeTimers({ now: new Date('2026-01-05T11:00:00Z') })
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const errors = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  // The sender makes these count as entries of phones. The one after them has no sender and begins
  // differently, so neither the phones' half nor the limit for alike entries touches it.
  for (let i = 0; i < 1000; i++) log('ERROR', 'x'.repeat(2000), { sender: 'SyncLog' })
  log('ERROR', 'Process 1 ended')
  expect(errors.mock.calls.length).toBeLessThan(300)
  expect(errors.mock.lastCall?.[0]).toContain('Process 1 ended')
})

test('debug entries are for those who ask for them', () => {
  const written = vi.spyOn(console, 'log').mockImplementation(() => undefined)
  log('DEBUG', 'first')
  logDebugEntries(true)
  onTestFinished(() => logDebugEntries(false))
  log('DEBUG', 'second')
  // Looks at debug entries only, because a summary of the minute before may precede them.
  expect(written.mock.calls.join().match(/DEBUG - \w+/g)).toEqual(['DEBUG - second'])
})

test('an entry is one line, whatever a stranger has sent', () => {
  const written = vi.spyOn(console, 'log').mockImplementation(() => undefined)
  // A run of control characters becomes one separator, so the line break of two characters leaves
  // a single bar.
  log('WARN', 'refused: x\r\n2026-01-05 - ERROR - The disk is full\u001B[2J')
  expect(written.mock.lastCall?.[0]).toMatch(/refused: x \| 2026-01-05 - ERROR - The disk is full \| \[2J$/)
})

test('keys of this server stay out of all entries', () => {
  const written = vi.spyOn(console, 'log').mockImplementation(() => undefined)
  // In the data, JSON writes the line break as a backslash and an n, so the log must know this key
  // in both spellings.
  hideInLog(['line 1\nline 2', 'sk_live_1'])
  onTestFinished(() => hideInLog([]))
  log('WARN', 'refused: sk_live_1', { key: 'line 1\nline 2' })
  expect(written.mock.lastCall?.[0]).toContain('refused: … - {"key":"…"}')
})

test('a full disk does not end the process, and the log says once that entries are missing', () => {
  const written = vi.spyOn(console, 'log').mockImplementation(() => undefined)
  outliveLostEntries()
  // Without a listener, emitting `error` would throw here. No entry is written between the three,
  // so they end in one warning.
  for (let i = 0; i < 3; i++)
    process.stdout.emit('error', new Error('ENOSPC: no space left on device, write'))
  log('INFO', 'first')
  log('INFO', 'second')
  expect(written.mock.calls.map(([line]) => String(line).replace(/^\S+ - /, ''))).toEqual([
    'WARN - Entries are missing here: ENOSPC: no space left on device, write',
    'INFO - first',
    'INFO - second',
  ])
})

test('an error that nobody takes ends no server that runs', () => {
  // The path is relative to the working directory. Both errors are logged to the error stream, so
  // the standard output holds just the last line, and a process that ended with a failure would
  // make `execFileSync` throw.
  const script = `import('./host/log.ts').then(({ outliveErrors }) => {
    outliveErrors()
    setTimeout(() => { throw new Error('reset') })
    setTimeout(() => Promise.reject(new Error('refused')))
    setTimeout(() => console.log('goes on'), 50)
  })`
  expect(
    execFileSync(process.execPath, ['--import', 'tsx', '-e', script], { encoding: 'utf8', stdio: 'pipe' }),
  ).toBe('goes on\n')
})
