// Whoever builds another app meets nothing of this one: neither in the words of its start nor in its page or database.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmod, mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { expect, onTestFinished, test } from 'vitest'
import { readTexts } from '../host/databases'
import { launchBrowser } from '../test/support/browser'

/**
 * The underscore is escaped because it stands for any character in a LIKE pattern. So z_log is
 * left out, but a table named zones would be listed.
 */
const TABLES = `select tablename::text from pg_tables where schemaname = 'public' and tablename not like 'z\\_%'`

test('another app starts, looks and stores without anything of the town', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'notebook-'))
  // mkdtemp opens the folder to its owner only. This lets processes of other users read and enter
  // it as well.
  await chmod(folder, 0o755)
  onTestFinished(() => rm(folder, { recursive: true, force: true }))
  // With port 0 the system picks a free one, so the address has to be read from what the server
  // prints.
  const server = spawn(process.execPath, ['--import', 'tsx', 'tools/start.ts', 'test/notebook'], {
    env: { ...process.env, DATABASE_URL: '', DATA_DIR: folder, PORT: '0', WORKERS: '1' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // Vitest runs these hooks in reverse order: the browser closes, then the server ends, and only
  // then its folder is removed. A server that has already exited sends no second exit event, and
  // waiting for one would hang.
  onTestFinished(async () => {
    server.kill()
    if (server.exitCode === null) await once(server, 'exit')
  })
  const words: string[] = []
  let address: string | undefined
  for await (const line of createInterface(server.stdout)) {
    // The rest is the server's log.
    if (!/^\d{4}-/.test(line)) words.push(line)
    address = /The app is ready at (.*)/.exec(line)?.[1]
    if (address) break
  }
  expect(words.map((line) => line.replace(/(: | at | in ).*/, ''))).toEqual([
    'The database is kept',
    'What happened',
    'The app is ready',
  ])

  const main = await readFile(join(folder, 'database-url'), 'utf8')
  const own = `${main}-Notebook`
  expect(await readTexts(main, TABLES)).toEqual([])
  // The table may not be there yet. A failed query counts as an empty list, so the poll goes on
  // instead of failing.
  await expect.poll(() => readTexts(own, TABLES).catch(() => [])).toEqual(['note'])

  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await browser.newPage()
  // Listening starts before the page is opened, otherwise its first requests would be missed.
  const asked: string[] = []
  page.on('request', (request) => asked.push(new URL(request.url()).pathname))
  await page.goto(address!)
  await page.getByPlaceholder('New note').fill('Buy bread')
  await page.keyboard.press('Enter')
  await page.getByText('Buy bread').waitFor()
  expect(await readTexts(own, 'select text from note')).toEqual(['Buy bread'])
  expect(await page.title()).toBe('notebook')
  expect(asked.filter((path) => /^\/(app|resources)\/|font|woff/.test(path))).toEqual([])
  // The empty path gives the start page itself, the other one its manifest.
  const texts = await Promise.all(
    ['', 'app.webmanifest'].map(async (path) => (await fetch(new URL(path, address))).text()),
  )
  expect(texts.join('\n')).not.toMatch(/first-look|vyk|consegn|lang="it"/i)
})
