// Names that merchants and guests type end up in every text of a screen: none of them may run a script.

import { expect, onTestFinished, test } from 'vitest'
import { mobileWidgets, rareWidgets } from '../../../common/widgetTable'
import type { Shown, WidgetRows } from '../../../common/widgetTable'
import type { Fixture } from '../../client.fixture'
import { launchBrowser } from '../../../test/support/browser'
import { openMobileWidgets } from '../../../test/support/widgetsPage'

declare const fixture: Fixture

const EVIL = [
  '<img src=x onerror="window.isHit=true"><b onclick="window.isHit=true">x</b>',
  '"><svg onload="window.isHit=true">',
  'javascript:window.isHit=true',
]
const EVERYWHERE = [
  'innerText',
  'innerHTML',
  'className',
  'title',
  'tooltip',
  'errorText',
  'value',
  'src',
  'href',
  'placeholder',
]

/** Widgets that are no rows of the table, with the texts that only they have. */
const OTHERS = {
  IonAutoComplete: ['label', 'filter', 'selectedText', 'comboClass'],
  IonDateTime: ['label', 'displayFormat', 'pickerFormat', 'cancelText', 'doneText', 'min'],
  IonInput: ['label', 'labelPosition'],
  IonSearchbar: ['color', 'cancelText'],
  IonSelect: ['label', 'subtitle', 'selectedText', 'popupClass', 'okText', 'filterText'],
}

test('no text property of any widget runs a script', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await openMobileWidgets(browser, [])
  // They are loaded with the first screen that has one.
  await page.evaluate((name) => {
    fixture.run([{ id: 'openView', cnt: { id: 'first', elements: [{ id: 'rare', class: name }] } }])
  }, Object.keys(rareWidgets)[0])
  await page.locator('#rare').waitFor({ state: 'attached' })
  const rows: WidgetRows = { ...mobileWidgets, ...rareWidgets }
  const widgets = Object.entries(rows).map(([name, { properties = {} }]) => {
    // Properties with any other type never get a text from a user.
    const own = Object.keys(properties).filter((property) => !isAny(properties[property]!))
    return [name, [...EVERYWHERE, ...own]] as const
  })
  for (const [name, own] of Object.entries(OTHERS)) widgets.push([name, [...EVERYWHERE, ...own]])
  const refused = await page.evaluate(
    ([kinds, texts]) => {
      const failures: string[] = []
      for (const [name, properties] of kinds)
        for (const property of properties)
          for (const [at, text] of texts.entries()) {
            const id = `${name}-${property}-${at}`
            const child = { id, class: name, [property]: text }
            fixture.run([{ obj: 'view', id: 'insertBefore', cnt: { child } }])
            const node = document.getElementById(id)
            if (node) (node.querySelector<HTMLElement>('.item-cover') ?? node).click()
            else failures.push(id)
          }
      return failures
    },
    [widgets, EVIL] as const,
  )
  // The last picture to fail: by then, all scripts of the others have run.
  await page.evaluate(
    () => new Promise((resolve) => Object.assign(new Image(), { onerror: resolve, src: 'x' })),
  )
  expect({ refused, isHit: await page.evaluate(() => 'isHit' in window) }).toEqual({
    refused: [],
    isHit: false,
  })
})

function isAny(shown: Shown): boolean {
  return 'own' in shown && shown.own === 'any'
}
