// Makes all recorded walks again, each in a fresh browser. Somebody records one on the page that `npm run dev` names.

import pg from 'pg'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Progress, Walk } from '../../client/preview/recorder/walk'
import { readWalks } from '../../tools/dev/walks'
import { LAUNCHER } from '../../tools/town/tenant'
import { installTown, PASSWORDS } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import { openDevelopmentPage } from '../support/developmentPage'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'

/**
 * The walks are read at the top level because `test.each` needs the list while the tests are being
 * collected, before `beforeAll` runs.
 */
const walks = await readWalks()

let server: TestHost
let browser: Browser

beforeAll(async () => {
  server = await startTestHost({
    app: 'app',
    development: true,
    install: installTown,
    environment: { LAUNCHER_ID: LAUNCHER },
  })
  const sql = new pg.Client(server.database.url)
  await sql.connect()
  // At any time of the day something can still be ordered for tonight.
  await sql.query(`update "FasciaOraria" set "Dalle" = '23:58', "Alle" = '23:59' where "Dalle" >= '21:30'`)
  await sql.end()
  browser = await launchBrowser()
})
afterAll(async () => {
  await browser.close()
  await server.stop()
})

async function replay(walk: Walk, patience?: number): Promise<Progress> {
  // Each replay gets a context of its own, so cookies and storage from one walk don't reach the
  // next.
  const context = await browser.newContext({ locale: 'it-IT', viewport: { width: 1300, height: 900 } })
  onTestFinished(() => context.close())
  const page = await context.newPage()
  await openDevelopmentPage(page, server.origin)
  return page.evaluate(
    ([recorded, passwords, time]) =>
      window.Preview.replay(recorded, {
        // Functions can't be passed into the page, so the passwords travel as data and the lookup
        // is made there. Without a patience the spread adds nothing, and the option stays unset.
        password: (user) => passwords[user as keyof typeof passwords],
        ...(time && { patience: time }),
      }),
    [walk, PASSWORDS, patience] as const,
  )
}

test.each(walks)('$description', async (walk) => {
  expect(await replay(walk)).toEqual({ done: walk.steps.length })
})

test('a replay says where the app has changed, and how', async () => {
  // The cast holds only while the first walk has a tap as its second step, on something that reads
  // “Account”.
  const [first, account] = walks[0]!.steps as [
    Walk['steps'][number],
    Extract<Walk['steps'][number], { do: 'tap' }>,
  ]
  const other = { ...account, on: { ...account.on, text: 'Profilo' } }
  // The second step now looks for a text that isn't there. Three seconds of patience keep the
  // expected failure short.
  const { done, failure } = await replay({ description: '', steps: [first, other] }, 3000)
  // The unchanged first step still counts as done.
  expect(done).toBe(1)
  expect(failure).toMatch(/^The screen has changed: “Profilo” .* isn’t on “.*”. There stands “Account”$/)
})
