/*
 * Runs `AppWorker` with real child processes, whose small scripts are written to a temporary
 * folder. The scripts answer nothing, or answer each message with their process id, which shows
 * whether a process has been replaced. Signals halt a process, and faked intervals let the watch
 * run through many seconds at once.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { SentToHost } from '../../common/hostProtocol'
import { processorWait } from './processorWait'
import { AppWorker } from './worker'

// The real function still runs until a test replaces it.
vi.mock('./processorWait', { spy: true })

async function startWorker(
  script: string,
  onMessage: (message: SentToHost) => void = () => undefined,
): Promise<AppWorker> {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  vi.spyOn(console, 'log').mockImplementation(() => undefined)
  const folder = await mkdtemp(join(tmpdir(), 'worker-'))
  const path = join(folder, 'app.mjs')
  await writeFile(path, script)
  const worker = new AppWorker(0, path, [], {
    onMessage: (_worker, message) => onMessage(message),
    onLost() {},
  })
  onTestFinished(async () => {
    // The worker is stopped first, or it could start the script again after its folder has gone.
    await worker.stop(0)
    vi.useRealTimers()
    vi.restoreAllMocks()
    await rm(folder, { recursive: true })
  })
  return worker
}

test('a process that answers nothing is ended all the same', async () => {
  // The interval keeps the process alive after its parent disconnects, so only the kill after
  // `END_PATIENCE` ends it.
  const worker = await startWorker(
    `process.on('message', () => undefined); setInterval(() => undefined, 1000)`,
  )
  await worker.stop(100)
  expect(worker.running).toBe(false)
})

test('a process that could not start is started again', async () => {
  const { execPath } = process
  process.execPath = '/nowhere'
  const starting = startWorker(`process.on('message', () => undefined)`)
  // The path is put back only after the constructor has made its first attempt. The restart 100 ms
  // later then finds the real program.
  const worker = await starting.finally(() => (process.execPath = execPath))
  await expect.poll(() => vi.mocked(console.error).mock.calls.join()).toContain('never started')
  await expect.poll(() => worker.running).toBe(true)
})

test('a message that cannot be written is refused and harms nobody', async () => {
  const worker = await startWorker(`process.on('message', () => undefined)`)
  let deep: unknown = 0
  // Writing JSON this deep overflows the stack, so the child's `send` throws instead of reporting
  // the error later.
  for (let i = 0; i < 100_000; i++) deep = [deep]
  expect(worker.send({ type: 'dm', cnt: deep })).toBe(false)
  expect(worker.send({ type: 'dm' })).toBe(true)
})

/** The process answers each message with its id. */
async function startTelling(): Promise<{ worker: AppWorker; processes: Set<number> }> {
  // Only intervals are faked, so the delay before a restart still passes in real time.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const processes = new Set<number>()
  const worker = await startWorker(
    `process.on('message', () => process.send({ type: 'closeApp', err: process.pid }))`,
    (message) => processes.add(Number((message as { err: string }).err)),
  )
  // Once it has answered, a process may miss 5 answers instead of the 20 allowed at its start.
  worker.send({ type: 'gst' })
  await expect.poll(() => processes.size).toBe(1)
  return { worker, processes }
}

test('a process that stands still is replaced before its phones give up', async () => {
  const { worker, processes } = await startTelling()
  const [first] = processes
  process.kill(first!, 'SIGSTOP')
  // Checks come every 3 seconds. The first finds nothing owed, and the sixth, at 18 seconds, finds
  // 5 answers missing and kills the process.
  vi.advanceTimersByTime(20_000)
  await expect.poll(() => worker.send({ type: 'gst' }) && processes.size).toBe(2)
})

test('a process that gets no processor on an overloaded machine goes on afterwards', async () => {
  const { worker, processes } = await startTelling()
  const [first] = processes
  let waited = 0
  // Each check sees 3000 ms more of waiting, as much as lies between two checks. That makes up for
  // each missed answer, so the count stays at 0 through all 20 checks.
  vi.mocked(processorWait).mockImplementation(() => (waited += 3000))
  onTestFinished(() => void vi.mocked(processorWait).mockReset())
  process.kill(first!, 'SIGSTOP')
  vi.advanceTimersByTime(60_000)
  process.kill(first!, 'SIGCONT')
  // Forgets the earlier answer, so that the id found below can only come from a process that runs
  // now.
  processes.clear()
  await expect.poll(() => worker.send({ type: 'gst' }) && processes.size).toBe(1)
  expect([...processes]).toEqual([first])
})
