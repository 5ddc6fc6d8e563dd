// The code of the page benchmark that runs in the page. Pages with long lists replace each other.

import { startClient } from '../client/widgets/ionic/mobile.fixture'
import type { Fixture } from '../client/client.fixture'

/**
 * Builds two pages with long lists and measures how they replace each other and how rows react to
 * taps. `open` has to run first, because it sets the `fixture` that `changePages` uses and creates
 * the elements that the other functions look up. Both ways of changing pages go there and back, so
 * each leaves the first page showing for the next. `watchFrames` times the gaps between frames for
 * both.
 */
const ROWS = 150
const DURATION = 350
/** Milliseconds after the movement whose frames still count, because something may be cleared then. */
const AFTER = 100

let fixture: Fixture

export function open(): void {
  fixture = startClient()
  const animations = [{ trigger: 'change', type: 'parallax', duration: DURATION, easing: 'ease' }]
  // Both pages are described at once, so a change moves finished lists and doesn't build them.
  const children = ['first', 'second'].map((id) => pageOf(id))
  fixture.run([
    {
      id: 'openView',
      cnt: {
        id: 'view',
        elements: [{ id: 'pages', class: 'IonNavController', selectedPage: 0, animations, children }],
      },
    },
  ])
}

/** The longest frame in milliseconds, there and back. */
export async function changePages(): Promise<number> {
  const longest = []
  for (const selectedPage of [1, 0])
    longest.push(
      await watchFrames(() => fixture.run([{ obj: 'pages', id: 'updateElement', cnt: { selectedPage } }])),
    )
  return Math.max(...longest)
}

/** The same movement of the same pages, written by hand. */
export async function changeByHand(): Promise<number> {
  const [first, second] = document.querySelectorAll<HTMLElement>('ion-nav') as unknown as [
    HTMLElement,
    HTMLElement,
  ]
  const timing = { duration: DURATION, easing: 'ease' }
  const longest = []
  // 'reverse' plays the same keyframes backwards, which makes the way back.
  for (const direction of ['normal', 'reverse'] as const) {
    const frames = watchFrames(() => {
      // The page that is about to arrive was hidden after the previous movement, and both have to
      // be visible while they move.
      second.style.display = ''
      first.style.display = ''
      first.animate([{ transform: 'none' }, { transform: 'translateX(-33%)' }], { ...timing, direction })
      const arriving = second.animate([{ transform: 'translateX(100%)' }, { transform: 'none' }], {
        ...timing,
        direction,
      })
      // Hides the page that has left: the first on the way there, the second on the way back.
      arriving.onfinish = () => ((direction === 'normal' ? first : second).style.display = 'none')
    })
    longest.push(await frames)
  }
  return Math.max(...longest)
}

/** Milliseconds from each tap on a row to the frame that shows it pressed. */
export async function tapRows(count: number): Promise<number[]> {
  const rows = [...document.querySelectorAll<HTMLElement>('ion-nav:first-child .item')]
  const times = []
  for (let i = 0; i < count; i++) {
    // Starts over when the rows run out: with 150 rows, tap 150 is on row 0 again.
    const row = rows[i % rows.length]!
    const start = performance.now()
    row.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    // Listeners run during `dispatchEvent`, so a frame callback that they request comes before
    // this one in the same frame.
    await new Promise(requestAnimationFrame)
    if (!row.classList.contains('activated')) throw new Error(`Tap ${i} was lost`)
    times.push(performance.now() - start)
    // Releases the row, so that a later tap on it starts from the unpressed look.
    row.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }))
  }
  return times
}

async function watchFrames(begin: () => void): Promise<number> {
  // Starts right after a frame, so the first gap isn't a random part of one.
  await new Promise(requestAnimationFrame)
  const start = performance.now()
  let last = start
  let longest = 0
  // The clock is already running, so the work of `begin` counts in the first gap.
  begin()
  // Watches for 350 + 100 = 450 ms.
  while (last - start < DURATION + AFTER) {
    const now = await new Promise<number>((resolve) =>
      requestAnimationFrame(() => resolve(performance.now())),
    )
    longest = Math.max(longest, now - last)
    last = now
  }
  return longest
}

/**
 * Describes 150 rows of three elements each, inside a list, a content and a page: 453 elements.
 * The page's id begins every other id, so the two pages don't clash.
 */
function pageOf(id: string): object {
  const items = Array.from({ length: ROWS }, (_, at) => ({
    id: `${id}-${at}`,
    class: 'IonItem',
    type: 'button',
    children: [
      { id: `${id}-${at}-icon`, class: 'IonIcon', icon: 'cart' },
      { id: `${id}-${at}-label`, class: 'IonLabel', innerText: `Voce ${at}` },
    ],
  }))
  const list = { id: `${id}-list`, class: 'IonList', children: items }
  const content = { id: `${id}-content`, class: 'IonContent', children: [list] }
  return { id, class: 'IonPage', children: [content] }
}
