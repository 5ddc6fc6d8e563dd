// A server whose setting LAUNCHER_ID names no town of its database.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { installTown } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { PATIENCE } from '../support/patience'
import { LAUNCHER } from '../../app/served/town/tenant'

const logged = vi.spyOn(console, 'log').mockImplementation(() => undefined)
let server: TestHost

beforeAll(async () => {
  server = await startTestHost({ app: 'app', install: installTown, environment: { LAUNCHER_ID: 'nowhere' } })
})
afterAll(() => server.stop())

test('the log names the setting, and the page speaks of no lost connection', async () => {
  await vi.waitFor(
    () => expect(logged.mock.calls.join('\n')).toMatch(new RegExp(`LAUNCHER_ID names no town.*${LAUNCHER}`)),
    PATIENCE,
  )
  const browser = await launchBrowser()
  const page = await browser.newPage({ locale: 'it-IT' })
  await page.goto(server.origin)
  await page.getByText('non è attiva').waitFor()
  // Where the answer took long, the page has said so, and takes that back.
  await expect.poll(() => page.getByText('Connessione').filter({ visible: true }).count()).toBe(0)
  await browser.close()
})
