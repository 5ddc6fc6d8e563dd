import { expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets } from '../../../test/support/widgetsPage'

test('a symbol of the newer set is drawn whatever icons the theme has', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const set = '<svg width="0"><symbol id="star"><path d="M0 0h9v9z"/></symbol></svg>'
  const page = await openMobileWidgets(browser, [{ class: 'IonIcon', id: 'icon', icon: 'svg_star' }], {
    files: { '/app1/ionic/icons.svg': () => Promise.resolve(set) },
  })
  const drawn = page.locator('#icon use')
  await expect.poll(() => drawn.evaluate((use: SVGUseElement) => use.getBBox().width)).toBe(9)
})
