import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { databaseUser, openFolder } from './databaseUser'
import { startPostgres } from './embeddedPostgres'

let parent: string
let folder: string
const start = () => startPostgres({ folder, password: 'p', durable: false })

beforeAll(async () => {
  parent = await mkdtemp(join(tmpdir(), 'postgres-'))
  await chmod(parent, 0o755)
  folder = join(parent, 'data')
  await (await start()).stop()
})
afterAll(() => rm(parent, { recursive: true, force: true }))

/** Starts the server in a process of its own, which may be killed. */
const startElsewhere = () => {
  const script = `import { startPostgres } from './tools/database/embeddedPostgres.ts'
    await startPostgres({ folder: ${JSON.stringify(folder)}, password: 'p', durable: false })
    console.log('up')`
  return spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '--eval', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
}
const lockFile = () => join(folder, 'postmaster.pid')

test('a server starts again after its owner was killed while it started', async () => {
  const owner = startElsewhere()
  await expect.poll(() => existsSync(lockFile()), { interval: 5 }).toBe(true)
  owner.kill('SIGKILL')
  await once(owner, 'exit')
  // An even earlier one was killed while it made the first files.
  await mkdir(`${folder}.new-aB3xY9`)
  await (await start()).stop()
  expect(await readdir(parent)).toEqual(['data'])
})

test('a folder in use is refused with the name of its owner; a server without owner gives way', async () => {
  const owner = startElsewhere()
  await once(owner.stdout, 'data')
  await expect(start()).rejects.toThrow(`process ${owner.pid} already uses the database in ${folder}`)
  const keeper = execFileSync('pgrep', ['-x', '-P', String(owner.pid), 'sh'], { encoding: 'utf8' })
  process.kill(Number(keeper), 'SIGKILL')
  owner.kill('SIGKILL')
  await once(owner, 'exit')
  expect(existsSync(lockFile())).toBe(true)
  await (await start()).stop()
})

test('a server starts although its last id belongs to somebody else now', async () => {
  const server = await start()
  const lines = (await readFile(lockFile(), 'utf8')).split('\n')
  await server.stop()
  const stranger = spawn('sleep', ['60'], { ...databaseUser(), cwd: '/' })
  await writeFile(lockFile(), [stranger.pid, ...lines.slice(1)].join('\n'))
  await (await start()).stop()
  stranger.kill()
})

test.runIf(process.getuid?.() === 0)('whoever deletes his data gets a new database, too', async () => {
  // Only root opens its parent, as with root's own folders.
  const home = await mkdtemp(join(tmpdir(), 'home-'))
  const data = join(home, 'data')
  const open = () => openFolder(data, databaseUser())
  const [first, again] = [await open(), await open()]
  await rm(data, { recursive: true })
  const fresh = await open()
  expect([again === first, fresh === first]).toEqual([true, false])
  for (const made of [home, first, fresh]) await rm(made, { recursive: true })
})
