/*
 * Each test draws one icon in a browser page and reads the result from the DOM, first as symbols,
 * then as class words of the font. Updates name only what changes, so later cases build on earlier
 * ones.
 */
import { expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import type { Fixture } from '../../client.fixture'
import { openMobileWidgets, update } from '../../../test/support/widgetsPage'

declare const fixture: Fixture

test('a symbol of the newer set is drawn whatever icons the theme has', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const set = '<svg width="0"><symbol id="star"><path d="M0 0h9v9z"/></symbol></svg>'
  const page = await openMobileWidgets(browser, [{ class: 'IonIcon', id: 'icon', icon: 'svg_star' }], {
    files: { '/app1/ionic/icons.svg': () => Promise.resolve(set) },
  })
  const drawn = page.locator('#icon use')
  // The set loads after the icon is drawn, so the width is polled until the 9 by 9 path is there.
  await expect.poll(() => drawn.evaluate((use: SVGUseElement) => use.getBBox().width)).toBe(9)
  await page.evaluate(() => (fixture.client.mainFrame.theme = { ionIcons: '5', iconSet: 'sharp' }))
  // An active "home" takes the set's ending, a logo takes none, and the inactive "contact" gets
  // its newer name with "-outline" instead of "-sharp".
  for (const [icon, active, symbol] of [
    ['home', true, '#home-sharp'],
    ['logo-twitter', true, '#logo-twitter'],
    ['contact', false, '#person-circle-outline'],
  ] as const) {
    await update(page, 'icon', { icon, active })
    expect(await drawn.getAttribute('href')).toBe(symbol)
  }
})

test('an icon without an outlined form in its font is drawn hollow', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await openMobileWidgets(browser, [{ class: 'IonIcon', id: 'icon', icon: 'star' }])
  // "home" is still inactive from the step before, hence "hollow".
  for (const [change, words] of [
    [{ active: false }, 'ion-md-star-outline'],
    [{ icon: 'home' }, 'ion-md-home hollow'],
    [{ active: true }, 'ion-md-home'],
  ] as const) {
    await update(page, 'icon', change)
    expect(await page.locator('#icon').getAttribute('class')).toBe(words)
  }
})
