/*
 * Runs a pool of one real child process from a script in a temporary folder, and rewrites that
 * script between renewals so that new processes work or fail. The steps build on each other: the
 * worker that outlives the failed renewal is the one that the good renewal replaces.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { AppWorker } from './worker'
import { WorkerPool } from './workerPool'

const WORKS = `process.on('message', ({ type }) => {
  if (type === 'dm') process.exit()
  process.send({ type: 'gstr', cnt: { sessions: [] } })
})
process.on('disconnect', () => process.exit())`

test('new processes take over when they work, and the old ones go on when they do not', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const folder = await mkdtemp(join(tmpdir(), 'pool-'))
  const script = join(folder, 'app.mjs')
  await writeFile(script, WORKS)
  const lost: AppWorker[] = []
  const pool = new WorkerPool(1, script, () => [], {
    onMessage: () => undefined,
    onLost: (worker) => lost.push(worker),
  })
  onTestFinished(async () => {
    await pool.stop()
    vi.restoreAllMocks()
    await rm(folder, { recursive: true })
  })
  const first = pool.leastBusy()!
  expect(await first.works()).toBe(true)

  await writeFile(script, 'process.exit(1)')
  expect(await pool.renew()).toBe(false)
  expect(pool.leastBusy()).toBe(first)
  // The fresh worker that failed is itself reported as lost, so the list isn't empty here.
  expect(lost).not.toContain(first)

  await writeFile(script, WORKS)
  expect(await pool.renew()).toBe(true)
  expect(pool.leastBusy()).not.toBe(first)
  expect(lost).toContain(first)
  await expect.poll(() => first.running).toBe(false)

  // Whoever comes while no process runs gets the next one.
  const second = pool.leastBusy()!
  // The script exits on this message. The same worker object then runs a new process, whose start
  // wakes whoever waits in whenRunning.
  second.send({ type: 'dm' })
  await expect.poll(() => second.running).toBe(false)
  expect(await pool.whenRunning()).toBe(second)
  expect(second.running).toBe(true)
})
