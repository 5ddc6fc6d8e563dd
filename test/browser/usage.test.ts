// The owner learns which screens people use. The page sends that to the cloud, which passes it on.

import { expect, onTestFinished, test, vi } from 'vitest'
import { ANALYTICS_KEY, analyticsService, Statistics } from '../../tools/standIns/analytics'
import { LAUNCHER } from '../../app/served/town/tenant'
import { installTown } from '../support/borgochiaro'
import { launchBrowser } from '../support/browser'
import { openHome } from '../support/homeScreen'
import { startTestHost } from '../support/host'
import { PATIENCE } from '../support/patience'

test('a page that goes to the background has told which screens were open', async () => {
  const statistics = new Statistics()
  const service = await analyticsService(statistics).start()
  const server = await startTestHost({
    app: 'app',
    install: installTown,
    environment: { LAUNCHER_ID: LAUNCHER, ANALYTICS_URL: service.origin, ANALYTICS_KEY },
  })
  const browser = await launchBrowser()
  onTestFinished(async () => {
    await browser.close()
    await server.stop()
    await service.stop()
  })
  const page = await browser.newPage({ locale: 'it-IT' })
  await openHome(page, server.origin)
  // The recorder may not have been loaded yet, and short absences don't count.
  await vi.waitFor(
    async () => {
      for (const name of ['focus', 'blur'])
        await page.evaluate((event) => window.dispatchEvent(new Event(event)), name)
      expect(statistics.page()).toContain('<td>Home<td>1')
    },
    { timeout: PATIENCE, interval: 2000 },
  )
  // Pages don't learn the key.
  expect(service.requests.map(({ query }) => query.get('autk'))).toContain(ANALYTICS_KEY)
  expect(await page.content()).not.toContain(`autk=${ANALYTICS_KEY}`)
})
