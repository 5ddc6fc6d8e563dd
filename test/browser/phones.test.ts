// Phones' pages and the cloud: the whole way from a tap to a row in PostgreSQL, also over a bad network, and with processes
// and the database failing.

import { readdir, readFile } from 'node:fs/promises'
import type pg from 'pg'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { startTemporaryPostgres } from '../../tools/database/embeddedPostgres'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { startRelay } from '../support/relay'
import type { Relay } from '../support/relay'
import { logIn, openSampleDatabase } from '../support/sampleShops'

/**
 * Follows changes from the phone's page to the rows of PostgreSQL, while connections are cut,
 * processes killed and the database halted. The pages reach the cloud through a relay, which can
 * cut what runs through it. `openShops` and `rename` act as a user does, and `stored` reads the
 * table over a connection of its own, so what the page claims is compared with what was really
 * written. The tests share one database and change it, so they remove or avoid each other's names.
 */
const CUTS = 20

let server: TestHost
let relay: Relay
let browser: Browser
let sql: pg.Client

beforeAll(async () => {
  // Server and relay need each other's port. The relay starts first and asks for the server's port
  // by a function, because PUBLIC_URL has to hold the relay's port when the server starts.
  relay = await startRelay(() => server.host.port)
  // A server of its own, because it will stand still for a while.
  const postgres = await startTemporaryPostgres()
  server = await startTestHost({
    database: { url: postgres.url, drop: () => postgres.stop() },
    environment: { PUBLIC_URL: `http://127.0.0.1:${relay.port}` },
  })
  sql = await openSampleDatabase(postgres.url)
  browser = await launchBrowser()
})

afterAll(async () => {
  await browser.close()
  // The test's own connection ends before the server is stopped, while its database still runs.
  await sql.end()
  await server.stop()
  await relay.close()
})

async function openShops(path = '/'): Promise<Page> {
  const page = await browser.newPage({ locale: 'it-IT' })
  // Registered before anything can fail, so the page is closed even when the shops never come.
  onTestFinished(() => page.close())
  await page.goto(server.origin + path)
  await page.getByRole('button', { name: 'Negozi' }).click()
  // `nth` counts from 0, so this waits for the twentieth row, the last of the first page of shops.
  await page.locator('.list li').nth(19).waitFor()
  return page
}

async function rename(page: Page, name: string): Promise<void> {
  const title = page.getByTitle('Nome del negozio scelto')
  await title.fill(name)
  // Leaving the field fires its change event, so the new name is taken over before 'Salva' is
  // pressed.
  await title.press('Tab')
  await page.getByRole('button', { name: 'Salva' }).click()
}

async function stored(name: string): Promise<Record<string, unknown>[]> {
  return (await sql.query('select title, sign from shop where title = $1', [name])).rows
}

test('the shops come page by page, each once, also when one is inserted meanwhile', async () => {
  const page = await openShops()
  const rows = page.locator('.list li')
  expect(await rows.count()).toBe(20)
  // The new shop sorts near the front, among rows that are already shown. If pages were counted by
  // offset, all later rows would move by one and the twentieth would come again as the
  // twenty-first.
  await sql.query(
    `insert into shop (id, title, kind, town) values (gen_random_uuid(), 'Alimentari Aldo', 'Bar', 'Borgo')`,
  )
  // Twenty rows at a time: 20, 40 and then the last five of the 45. The inserted shop is not among
  // them.
  for (const count of [40, 45]) {
    await rows.last().scrollIntoViewIfNeeded()
    await expect.poll(() => rows.count()).toBe(count)
  }
  const { rows: shops } = await sql.query(
    `select title from shop where title <> 'Alimentari Aldo' order by title`,
  )
  // Comparing the whole list in order also finds a shop that came twice or was left out.
  expect(await rows.locator('button').allInnerTexts()).toEqual(shops.map(({ title }) => title as string))
})

test('a chosen file reaches the session in the page, and the cloud where an operation takes it', async () => {
  const page = await browser.newPage({ locale: 'it-IT' })
  onTestFinished(() => page.close())
  await page.goto(server.origin)
  await page.getByRole('button', { name: 'Consegna' }).click()
  const photo = { name: 'portone.jpg', mimeType: 'image/jpeg', buffer: Buffer.alloc(700_000, 7) }
  await page.getByLabel('Foto del portone').setInputFiles(photo)
  await page.getByText('Arrivata: portone.jpg, 700000 byte').waitFor()
})

test.each([
  ['in the phone’s page', '/'],
  ['on the cloud', '/BE'],
])(
  'a change is stored by those who may, and a refusal tells its reason: the app runs %s',
  async (_place, path) => {
    // The test runs twice on the same database. Without this, the second run would find 'Bottega
    // Verdi' taken and be refused for that.
    await sql.query(`delete from shop where title like 'Bottega %'`)
    const page = await openShops(path)
    await rename(page, 'Bottega abusiva')
    await page.getByText('allows remote calls').waitFor()
    // The message alone would not do: the refused name must not have reached the table either.
    expect(await stored('Bottega abusiva')).toEqual([])

    await logIn(page)
    await rename(page, 'Bottega Verdi')
    await page.getByText('Salvato: Bottega Verdi').waitFor()
    await page.locator('.list li', { hasText: 'BOTTEGA VERD' }).waitFor()
    // The sign holds the first twelve characters of the title in capitals, so the last letter of
    // 'Bottega Verdi' is missing.
    expect(await stored('Bottega Verdi')).toEqual([{ title: 'Bottega Verdi', sign: 'BOTTEGA VERD' }])

    await rename(page, 'Pizzeria Rossi')
    await page.getByText('C’è già un negozio di nome Pizzeria Rossi').waitFor()
    // The refused name has left the shop as it was, still under the name saved before.
    expect(await stored('Bottega Verdi')).toHaveLength(1)

    await rename(page, '')
    await page.getByText('Un negozio ha bisogno di un nome').waitFor()
  },
)

// Each of its many waits has its own end.
test('a connection that breaks during a save loses nothing and leaves nothing half done', async () => {
  const page = await openShops()
  await logIn(page)
  for (let i = 1; i <= CUTS; i++) {
    const name = `Taglio ${i}`
    await rename(page, name)
    // A random wait of up to 40 milliseconds lets the cut fall at different moments of the save:
    // before it is sent, while it runs, or after its answer.
    await new Promise((resolve) => setTimeout(resolve, Math.random() * 40))
    relay.cut()
    await page.getByText(`Salvato: ${name}`, { exact: true }).waitFor()
    // The exact list fails when a save was lost and also when it was done twice. 'Taglio 20' has
    // nine characters, so its sign isn't shortened.
    expect(await stored(name)).toEqual([{ title: name, sign: name.toUpperCase() }])
  }
  const open = `select state from pg_stat_activity where state like 'idle in transaction%'`
  // A cut must leave no transaction open, since that would keep its locks. The server may need a
  // moment to notice, hence the poll.
  await expect.poll(async () => (await sql.query(open)).rowCount).toBe(0)
  await openShops()
}, 600_000)

test('phones come back by themselves when their process dies or the database stands still', async () => {
  const page = await openShops()
  await logIn(page)
  // SIGKILL can't be caught, so the processes get no chance to say goodbye. The rename follows at
  // once, without waiting for new ones.
  for (const pid of await server.processes()) process.kill(pid, 'SIGKILL')
  await rename(page, 'Dopo il crollo')
  await page.getByText('Salvato: Dopo il crollo').waitFor()

  // The list has to be made while the database still answers, because it is asked for its own
  // process number.
  const processes = await databaseProcesses()
  // Registered before the halt. If the test fails in between, the processes still go on, and the
  // server can be stopped afterwards.
  onTestFinished(() => signal(processes, 'SIGCONT'))
  signal(processes, 'SIGSTOP')
  // The phone has to come back while nobody can say who it is.
  relay.cut()
  await rename(page, 'Dopo la pausa')
  await new Promise((resolve) => setTimeout(resolve, 2000))
  signal(processes, 'SIGCONT')
  await page.getByText('Salvato: Dopo la pausa').waitFor()

  // Ends all connections to a database but the one that asks, which is needed for the query
  // itself. Background processes have no database name and are left alone.
  await sql.query(
    'select pg_terminate_backend(pid) from pg_stat_activity where pid <> pg_backend_pid() and datname is not null',
  )
  await rename(page, 'Dopo il riavvio')
  await page.getByText('Salvato: Dopo il riavvio').waitFor()
})

/** Some may have ended since they were listed. The others must not stand still for ever because of that. */
function signal(processes: readonly number[], name: 'SIGSTOP' | 'SIGCONT'): void {
  for (const pid of processes)
    try {
      process.kill(pid, name)
    } catch (error) {
      // ESRCH means that there is no such process any more. Any other error is passed on.
      if ((error as NodeJS.ErrnoException).code !== 'ESRCH') throw error
    }
}

/** The server and all that it has started. */
async function databaseProcesses(): Promise<number[]> {
  // The first line of `postmaster.pid` in the data folder is the number of the main process.
  const { rows } = await sql.query<{ pid: string }>(
    `select split_part(pg_read_file('postmaster.pid'), e'\\n', 1) as pid`,
  )
  const server = Number(rows[0]!.pid)
  const found = [server]
  for (const name of await readdir('/proc')) {
    // A process can end between the listing and the reading. Its status is then empty, the number
    // becomes NaN, and NaN equals nothing.
    const status = /^\d+$/.test(name) ? await readFile(`/proc/${name}/status`, 'utf8').catch(() => '') : ''
    // Only direct children are taken. That is enough, because PostgreSQL starts its processes from
    // the main one.
    if (Number(/^PPid:\s+(\d+)/m.exec(status)?.[1]) === server) found.push(Number(name))
  }
  return found
}
