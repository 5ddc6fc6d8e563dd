// The compiled sheet in Chromium: what the classes do that the app's screens name.

import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../test/support/browser'
import { openSession } from '../../test/support/session'
import { compileSheet } from '../../tools/styles/sheets'
import { GLYPHS, iconFontRules } from './iconFont'
import { THEME } from './theme'

/**
 * One page serves every test and is never reset between them. The table and the icon test need the
 * `<p>` from the set-up, while the layout tests below replace the content of `<main>`, so tests
 * that use `styleOf` belong before those.
 */
let browser: Browser
let page: Page

beforeAll(async () => {
  browser = await launchBrowser()
  page = await browser.newPage()
  const { session } = openSession()
  // The colours have to be in the theme before `customizeStyle` gets the sheet. The table below
  // expects them: `#ffc700` is `rgb(255, 199, 0)`.
  Object.assign(session.theme, THEME)
  const [{ css }, palette] = [compileSheet('app/style/app.scss'), compileSheet('client/page/palette.scss')]
  await page.setContent('<!doctype html><main><p></p></main>')
  // The palette goes in first, so the app's sheet wins wherever both have rules of equal weight.
  await page.addStyleTag({ content: palette.css })
  await page.addStyleTag({ content: session.customizeStyle(css + iconFontRules()) })
})

afterAll(() => browser.close())

/** The style of a node with these classes inside an app root with those. */
function styleOf(classes: string, property: string, rootClasses = '', pseudo = ''): Promise<string> {
  // The callback runs in the browser and sees no variables of this function. All four values
  // therefore travel as one array, whose order must match the names taken from it.
  return page.evaluate(
    ([node, root, name, part]) => {
      // Assigning `className` replaces whatever the previous case left on both nodes. An empty
      // `part` asks for the style of the node itself.
      document.querySelector('main')!.className = root
      const target = document.querySelector('p')!
      target.className = node
      return getComputedStyle(target, part).getPropertyValue(name)
    },
    [classes, rootClasses, property, pseudo] as const,
  )
}

// Values are written as the browser computes them: colours as `rgb()`, lengths in pixels. Without
// a fourth entry the root has no classes. The `--xl` and `-md-` rows depend on the width of the
// window: Playwright's usual 1280 pixels less 8 of body margin on each side make 1264.
test.each<[classes: string, property: string, value: string, rootClasses?: string]>([
  ['d-none', 'display', 'none'],
  ['mb-2', 'margin-bottom', '8px'],
  ['text-center', 'text-align', 'center'],
  ['color-primary', 'color', 'rgb(255, 199, 0)'],
  ['bg-color-dark', 'background-color', 'rgb(34, 34, 34)'],
  ['bg-color-gray-v2', 'background-color', 'rgb(204, 204, 204)'],
  ['bg-color-gray-v2', 'background-color', 'rgb(66, 66, 66)', 'dark-mode'],
  ['font-13 font-weight-600-semibold', 'font-size', '13px'],
  ['font-weight-600-semibold', 'font-weight', '600'],
  ['', 'font-family', 'Montserrat, sans-serif'],
  ['padding-horizontal', 'padding-left', '16px'],
  ['input-stacked', 'border-top-color', 'rgb(238, 238, 238)'],
  ['input-stacked input-has-focus', 'border-top-color', 'rgb(255, 199, 0)', 'dark-mode platform-ios'],
  ['u-shadow-v2', 'box-shadow', 'rgba(0, 0, 0, 0.2) 0px 10px 6px -6px'],
  ['g-color-gray-dark-v5', 'color', 'rgb(153, 153, 153)'],
  ['g-bg-black-opacity-0_5', 'background-color', 'rgba(0, 0, 0, 0.5)'],
  ['g-rounded-bottom-4', 'border-bottom-left-radius', '4px'],
  ['g-width-100', 'width', '100px'],
  ['g-pt-120', 'padding-top', '120px'],
  ['g-font-size-14', 'font-size', '16px'],
  ['g-width-100--xl', 'width', '1264px'],
  ['d-none d-md-block', 'display', 'block'],
  ['text-md-center', 'text-align', 'center'],
])('"%s" gives %s %s', async (classes, property, value, rootClasses) => {
  expect(await styleOf(classes, property, rootClasses)).toBe(value)
})

test('an icon name draws its own glyph on either platform', async () => {
  // The rule holds a hexadecimal escape, here `\e920` for the first drawing, but the computed
  // `content` is the character itself in quotes.
  const glyph = String.fromCodePoint(GLYPHS.get('vyk-bag')!.code)
  for (const name of ['vyk-bag', 'ion-md-vyk-bag', 'ion-ios-vyk-bag'])
    expect(await styleOf(name, 'content', '', '::before')).toBe(`"${glyph}"`)
})

test('a keyboard takes the form of an address away only where both have no room', async () => {
  await page.evaluate(() => {
    const main = document.querySelector('main')!
    const field = '<ion-content><div class="address-finder"><input></div></ion-content>'
    main.innerHTML = `<ion-page style="display: block">${field}<ion-footer>Civico</ion-footer></ion-page>`
    main.querySelector('input')!.focus()
  })
  const seen: boolean[] = []
  // What it leaves of a phone held sideways, of a small one and of a usual one.
  for (const height of [181, 315, 407]) {
    await page.locator('ion-page').evaluate((node, room) => (node.style.height = `${room}px`), height)
    // `isVisible` answers at once and is false for a node without a box. The footer must thus be
    // gone at 315 pixels and be back at 407 at the latest.
    seen.push(await page.getByText('Civico').isVisible())
  }
  expect(seen).toEqual([false, false, true])
})

test('whoever is led to a field at the upper edge sees its caption, too', async () => {
  const [top, caption] = await page.evaluate(() => {
    const main = document.querySelector('main')!
    const field = '<div class="form-field"><span>Telefono</span><p style="padding: 12px"><input></p></div>'
    main.innerHTML = `<div style="height: 200px; overflow: auto">${field}<p style="height: 999px"></p></div>`
    const place = main.firstElementChild!
    const input = main.querySelector('input')!
    // Scrolls 5 pixels past the field's upper edge, so that `focus()` has to bring it back into
    // view. The tall paragraph gives the box enough to scroll.
    place.scrollTop = input.offsetTop - (place as HTMLElement).offsetTop + 5
    input.focus()
    return [place, main.querySelector('span')!].map((node) => node.getBoundingClientRect().top)
  })
  expect(caption).toBeGreaterThanOrEqual(top!)
})

test('a name without blanks leaves its buttons on the screen', async () => {
  const [room, needed] = await page.evaluate(() => {
    const main = document.querySelector('main')!
    const buttons = '<b style="flex: none; width: 120px">- 1 +</b>'
    main.innerHTML = `<div class="quantity d-flex" style="width: 358px"><p>Ketchup/Maionese/Senape/Barbecue</p>${buttons}</div>`
    // `scrollWidth` exceeds `clientWidth` as soon as something sticks out. Beside the rigid 120
    // pixels of buttons, 238 of the 358 remain for the name.
    const { clientWidth, scrollWidth } = main.firstElementChild!
    return [clientWidth, scrollWidth]
  })
  expect(needed).toBe(room)
})

test('a badge takes no room from the name of its shop', async () => {
  const heights = await page.evaluate(() => {
    const main = document.querySelector('main')!
    main.innerHTML = `<div class="shop-tile" style="width: 174px"><h5>Gastronomia</h5><ion-badge>In evidenza</ion-badge></div>`
    const [name, badge] = main.firstElementChild!.children as unknown as HTMLElement[]
    // Measured before the badge goes. A name that the badge had squeezed onto a further line would
    // be taller here than in the second reading.
    const height = name!.offsetHeight
    badge!.remove()
    return [height, name!.offsetHeight]
  })
  expect(heights[0]).toBe(heights[1])
})
