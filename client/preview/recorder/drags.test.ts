// What a replay drags reacts as to a finger.

import { expect, onTestFinished, test } from 'vitest'
import { launchBrowser } from '../../../test/support/browser'
import { openScreen } from '../../../test/support/rendererPage'
import { told } from '../../../test/support/widgetsPage'
import type { drag as Drag } from './drags'
import type { DragPoint } from './walk'

/**
 * The fixture puts the function on the window of the page. Only its type is imported here, since
 * the callback of `evaluate` runs in the browser and finds it there as a global.
 */
declare const drag: typeof Drag

test('a slider goes to its value, and a row shows what is behind it', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await openScreen(
    browser,
    [
      { class: 'IonRange', id: 'range', min: 0, max: 10, events: ['onChange'], value: 2 },
      {
        class: 'IonItem',
        id: 'row',
        children: [{ class: 'IonSwipe', id: 'behind', commands: [{ label: 'Elimina', code: 1 }] }],
      },
    ],
    { fixture: 'client/preview/recorder/drags.fixture.ts', reducedMotion: 'reduce' },
  )
  // A drag turns its points into pixels by the box of the node, so the slider needs a size. The
  // options stay hidden until the row gets `active-slide`.
  await page.addStyleTag({
    content: `ion-range, .range-slider { display: block; position: relative; width: 200px; height: 40px }
      ion-item-sliding { display: block; position: relative; width: 320px; overflow: hidden }
      .item { display: block; height: 52px } ion-item-options { position: absolute; right: 0; display: none }
      .active-slide ion-item-options { display: flex }`,
  })
  const pull = (id: string, path: readonly DragPoint[]): Promise<void> =>
    page.evaluate(([to, way]) => drag(document.getElementById(to)!, way), [id, path] as const)
  // Points are thousandths of the box, then milliseconds. 800 of 1000 on a range from 0 to 10 is
  // 8.
  await pull('range', [
    [200, 500, 0],
    [500, 500, 40],
    [800, 500, 80],
  ])
  expect(await told(page)).toEqual([['range.value', 8], 'range onChange'])
  // Hidden at first, so that the wait at the end proves that the swipe has uncovered it.
  await page.getByRole('button', { name: 'Elimina' }).waitFor({ state: 'hidden' })
  // Half the width of the row to the left.
  await pull('row', [
    [900, 500, 0],
    [700, 500, 40],
    [400, 500, 80],
  ])
  await page.getByRole('button', { name: 'Elimina' }).waitFor()
})
