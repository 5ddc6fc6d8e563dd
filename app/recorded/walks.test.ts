// Makes all recorded walks again, each in a fresh browser. Somebody records one on the page that `npm run dev` names.

import { setTimeout as delay } from 'node:timers/promises'
import pg from 'pg'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { inTown } from '../library/dates'
import { readWalks } from '../../tools/dev/walks'
import { LAUNCHER } from '../served/town/tenant'
import { installTown, PASSWORDS } from '../../test/support/borgochiaro'
import { launchBrowser } from '../../test/support/browser'
import { newWindow, openDevelopmentPage } from '../../test/support/developmentPage'
import { startTestHost } from '../../test/support/host'
import type { TestHost } from '../../test/support/host'
import type { Session } from '../../runtime'

/** Milliseconds before midnight in which nobody can be sure to come to his order in time for tonight. */
const LATE = 5 * 60_000

const walks = await readWalks('app')

let server: TestHost
let browser: Browser

beforeAll(async () => {
  server = await startTestHost({
    app: 'app',
    development: true,
    install: installTown,
    // Walks are recorded where mails can leave.
    environment: { LAUNCHER_ID: LAUNCHER, SENDGRID_KEY: 'any' },
  })
  const sql = new pg.Client(server.database.url)
  await sql.connect()
  // At almost any time of the day something can still be ordered for tonight.
  await sql.query(`update "FasciaOraria" set "Dalle" = '23:58', "Alle" = '23:59' where "Dalle" >= '21:30'`)
  await sql.end()
  const left = inTown().endOf('day').diff(inTown())
  if (left < LATE) await delay(left + 1000)
  browser = await launchBrowser()
}, 3 * LATE)
afterAll(async () => {
  await browser.close()
  await server.stop()
})

test.each(walks)('$description', { timeout: 300_000 }, async (walk) => {
  const page = await newWindow(browser, { locale: 'it-IT' })
  await openDevelopmentPage(page, server.origin)
  const progress = await page.evaluate(
    ([recorded, passwords]) =>
      // On a busy machine an order takes longer than a person would wait.
      window.Preview.replay(recorded, {
        patience: 90_000,
        // The app takes few taps while it loads, and people see that they have to wait.
        next: async () => {
          const isWaiting = (): boolean => {
            const proxy = window.Preview.frame.client?.proxy as { session?: Session } | null | undefined
            return (proxy?.session?.sync?.cmd.asked.size ?? 0) > 0
          }
          do await new Promise((resolve) => setTimeout(resolve, 300))
          while (isWaiting())
        },
        password: (user) => passwords[user as keyof typeof passwords],
      }),
    [walk, PASSWORDS] as const,
  )
  expect(progress).toEqual({ done: walk.steps.length })
})
