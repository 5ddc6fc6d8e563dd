// Every widget in every state and look, in the engines of all browsers that people have: what it says can be read, and what
// can be pressed is large enough for a finger.

import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { wheelGroups } from '../gallery/dates'
import { groups } from '../gallery/groups'
import { keypadGroups } from '../gallery/keypad'
import { popupGroups } from '../gallery/popups'
import { startGalleryServices } from '../gallery/standIns'
import type { GalleryServices } from '../gallery/standIns'
import { startPages } from '../support/appPages'
import type { PageServer } from '../support/appPages'
import { launchBrowser } from '../support/browser'
import type { EnginePage } from '../support/engines/engine'
import { ENGINES } from '../support/engines/engines'

const SIZE = { width: 1640, height: 844 }
/** The page shows so many looks, each in a frame. */
const LOOKS = 4
/** Milliseconds until all engines have drawn a page on a busy machine, without a graphics card. */
const LONGEST = 120_000

/**
 * A screen is known by the name of its last design, which is also what the page's `group`
 * parameter takes. An empty list of designs would throw here.
 */
const nameOf = (screen: (typeof groups)[number]): string => screen.designs.at(-1)!.name
/** What these open over their page. A cover only appears when the wait lasts. */
const OPENED = new Map([
  ...[...popupGroups, ...wheelGroups, ...keypadGroups].map(
    (screen) => [nameOf(screen), 'ion-backdrop'] as const,
  ),
  ['Toast', '.toast-wrapper'],
  ['Loading', 'ion-loading'],
])

/**
 * Tests hold an index into this list and not the page itself, because `open` may replace the page
 * of a crashed engine in place.
 */
let pages: [engine: string, page: EnginePage][]
/** Those in which the next group can take the place of the present one. */
const ready = new Set<EnginePage>()
let server: PageServer
let services: GalleryServices
// The order matters: the page server passes requests on to `services.answer`, and the engines are
// started last. `afterAll` takes them down in reverse.
beforeAll(async () => {
  services = await startGalleryServices()
  server = await startPages({ development: true }, services.answer)
  pages = await Promise.all(Object.entries(ENGINES).map(async ([name, open]) => [name, await open(SIZE)]))
})
afterAll(async () => {
  await Promise.all(pages.map(([, page]) => page.close()))
  await server.close()
  await services.stop()
})

/**
 * Switching the group inside a loaded page saves loading it again. `delete` both asks whether the
 * page is ready and takes the mark away, so a page whose group fails midway isn't marked again and
 * is loaded afresh for the next one.
 */
async function show(at: number, group: string): Promise<EnginePage> {
  const [, page] = pages[at]!
  if (!ready.delete(page)) return open(at, `${server.origin}/client/gallery.html?group=${group}`)
  await page.run(inFrames, `() => showGroup('${group}')`)
  return page
}

/** An engine that has crashed is started again. */
async function open(at: number, address: string): Promise<EnginePage> {
  const [engine, page] = pages[at]!
  try {
    await page.go(address)
    return page
  } catch {
    // A crashed engine may fail to close as well; that mustn't keep the new one from starting.
    await page.close().catch(() => undefined)
    const next = await ENGINES[engine]!(SIZE)
    // Replaced before the address is opened, so that later tests and `afterAll` get the new engine
    // even if this second attempt fails. A second failure isn't caught and fails the test.
    pages[at] = [engine, next]
    await next.go(address)
    return next
  }
}

// All engines work on a group at the same time. The limit is twice LONGEST because the wait for
// drawing alone may use LONGEST, and loading or restarting comes on top.
test.each(groups.map(nameOf))('%s', { timeout: 2 * LONGEST }, async (group) => {
  const found = pages.map(async ([engine], at) => {
    const page = await show(at, group)
    const last = OPENED.get(group) ?? 'ion-page'
    // The function travels as source text and is called in each frame with the selector as its
    // argument. It can therefore use nothing from this module.
    const areDrawn = expect.poll(() => page.run(inFrames, `() => (${isDrawn.toString()})('${last}')`), {
      timeout: LONGEST,
    })
    // One `true` for each of the four frames. A missing frame makes the list shorter and keeps the
    // poll waiting.
    await areDrawn.toEqual(Array(LOOKS).fill(true))
    const faults = (await page.run(inFrames, findFaults.toString())) as string[][]
    // Only marked after the faults are collected, since the next group would replace what is being
    // examined.
    ready.add(page)
    return faults.flat().map((fault) => `${engine} ${fault}`)
  })
  // Comparing the whole list with an empty one makes a failure show the faults of all engines at
  // once, each with its engine's name in front.
  expect((await Promise.all(found)).flat()).toEqual([])
})

test('a menu opens below its button', { timeout: LONGEST }, async () => {
  const places = pages.map(async (_page, at) => {
    const page = await open(
      at,
      `${server.origin}/client/gallery.html?group=BootstrapButtons&platform=md&dark=false`,
    )
    // The button only knows its menu a moment later.
    const isReady = (): boolean => document.querySelector('[aria-expanded] ~ .dropdown-menu') !== null
    await expect.poll(() => page.run(isReady)).toBe(true)
    return page.run(openMenu)
  })
  // In each engine the menu's left edge is that of the button, and its top lies 2 pixels below the
  // button's bottom.
  expect(await Promise.all(places)).toEqual(pages.map(() => [0, 2]))
})

test('a field offers what fits the typed text, and the list goes to whom is tapped', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ viewport: { width: 400, height: 800 } })
  await page.goto(`${server.origin}/client/gallery.html?group=LongList&platform=md&dark=false`)
  await page.getByText('Ada Bianchi').waitFor()
  await page.getByPlaceholder('Nome o telefono').fill(', 055765')
  // The choice must then appear in the item marked `primary`, which shows that the tap reached the
  // list and not only the field.
  await page.getByRole('option', { name: '055765007' }).click()
  await page.locator('ion-item[primary]').getByText('055765007').waitFor()
})

test('keys reach the buttons of a row, and the options behind it', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ viewport: { width: 400, height: 800 } })
  const open = (group: string): Promise<unknown> =>
    page.goto(`${server.origin}/client/gallery.html?group=${group}&platform=ios&dark=false`)
  await open('LongList')
  const person = page.locator('ion-item', { hasText: 'Ada Bianchi' })
  await person.getByRole('button').first().focus()
  await page.keyboard.press('Tab')
  const remove = person.getByRole('button', { name: 'Elimina' })
  // Focus started on the row's first button, so a single Tab has to land on this one. The
  // comparison runs in the page, where `document` exists.
  expect(await remove.evaluate((node) => node === document.activeElement)).toBe(true)
  await open('Tabs')
  await page.locator('ion-item', { hasText: 'Voce chiusa' }).focus()
  await page.keyboard.press('Enter')
  await page.locator('ion-action-sheet').getByRole('button', { name: 'Preferito' }).waitFor()
})

test('a widget whose library is lost on its way says so, and comes with the next try', async () => {
  const browser = await launchBrowser()
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ viewport: { width: 400, height: 800 } })
  // Set before the page is opened, so that the first request for the library already fails.
  await page.route(/library-\w+\.js/, (route) => route.abort())
  await page.goto(`${server.origin}/client/gallery.html?group=Calendars&platform=md&dark=false`)
  await page.getByText('Connessione in corso...').waitFor()
  // From here on requests go through. The test doesn't reload, so the event can only appear if the
  // page tries again by itself.
  await page.unrouteAll()
  await page.getByText('Sagra').waitFor()
  await expect.poll(() => page.getByText('Connessione in corso...').count()).toBe(0)
})

test('who is called may refuse, and sees and hears the caller when he answers', async () => {
  // These Chromium switches supply an artificial camera and microphone and accept the question for
  // permission, which nobody could answer here.
  const browser = await launchBrowser('--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream')
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ viewport: { width: 400, height: 800 } })
  await page.goto(`${server.origin}/client/gallery.html?group=Calls&platform=md&dark=false`)
  const press = (name: string): Promise<void> => page.getByRole('button', { name }).click()
  await press('Anna chiama Bruno')
  await press('Rifiuta')
  await page.getByText('Bruno ha chiuso.').waitFor()
  await press('Anna chiama Bruno')
  await press('Rispondi')
  await page.getByText('Si vedono e si sentono.').waitFor()
  const widths = (): Promise<number[]> =>
    page.locator('.call__remote').evaluateAll((all) => all.map((one) => (one as HTMLVideoElement).videoWidth))
  // A video's width is 0 until its stream has delivered its dimensions, so a width above 0 shows
  // that a picture has arrived.
  await expect.poll(async () => (await widths()).every((width) => width > 0)).toBe(true)
})

// These run in the page.

function inFrames(work: string): Promise<unknown[]> {
  // `frames` is the window itself, whose numbered entries are its child frames. Each frame's own
  // `eval` runs the text there, so `document` means that frame's document. Results keep the order
  // of the frames, and promises are awaited.
  const all = Array.from({ length: frames.length }, (_, at) => frames[at] as unknown as typeof globalThis)
  return Promise.all(all.map((frame): unknown => frame.eval(`(${work})()`)))
}

/** How far the menu stands to the right of its button, and below it. */
async function openMenu(): Promise<number[]> {
  const menu = document.querySelector('.dropdown-menu')!
  const button = menu.parentElement!.querySelector('button')!
  button.scrollIntoView()
  button.click()
  // The places are measured at the next frame, when the click has had its effect on the page.
  await new Promise(requestAnimationFrame)
  const [{ left, bottom }, place] = [button.getBoundingClientRect(), menu.getBoundingClientRect()]
  return [place.left - left, place.top - bottom].map(Math.round)
}

/**
 * Running animations delay the verdict because colours and sizes still change, except endless
 * ones, such as those of a spinner, which would never let the wait end.
 */
function isDrawn(last: string): boolean {
  return (
    document.querySelector(last) !== null &&
    // Libraries draw their widgets later.
    document.querySelector('[aria-busy=true]') === null &&
    document
      .getAnimations()
      .every((one) => one.playState !== 'running' || one.effect?.getComputedTiming().endTime === Infinity)
  )
}

/**
 * Sent to the frames as text, so its limits and helpers all have to stand inside it. It returns
 * plain strings, which can leave the page.
 */
function findFaults(): string[] {
  const READABLE = 4.5
  const FINGER = 44
  const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
  canvas.canvas.width = canvas.canvas.height = 1

  /** The colour that is seen where these lie one upon the other. */
  const seen = (...colours: string[]): number[] => {
    // Painting on one white pixel lets the browser parse every colour notation and blend
    // transparency. Half transparent black over white, for instance, comes out as a middle grey.
    canvas.globalAlpha = 1
    canvas.fillStyle = '#fff'
    canvas.fillRect(0, 0, 1, 1)
    for (const colour of colours) {
      canvas.fillStyle = colour
      canvas.fillRect(0, 0, 1, 1)
    }
    return [...canvas.getImageData(0, 0, 1, 1).data].slice(0, 3)
  }
  const luminance = (colour: number[]): number => {
    const [red, green, blue] = colour.map((part) => {
      const share = part / 255
      return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
    }) as [number, number, number]
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue
  }
  // From the outermost ancestor down to the node, which is the order in which backgrounds have to
  // be painted.
  const around = (node: Element | null): Element[] => (node ? [...around(node.parentElement), node] : [])
  const isOff = (node: Element): boolean =>
    node.closest('[inert], :disabled, [disabled], [aria-hidden=true]') !== null
  // A service outside draws its map as it likes.
  const isForeign = (node: Element): boolean => node.closest('.stand-in-map') !== null

  // Begins with the errors that the page has noted on its root element, or none. As a set it
  // reports equal faults once.
  const faults = new Set(JSON.parse(document.documentElement.dataset.errors ?? '[]') as string[])
  const nameOf = (node: Element): string =>
    `${node.tagName.toLowerCase()}.${node.className} "${node.textContent?.trim().slice(0, 20)}"`
  for (const node of document.querySelectorAll<HTMLElement>('#app-ui *')) {
    if (
      !node.checkVisibility({ opacityProperty: true, visibilityProperty: true }) ||
      isOff(node) ||
      isForeign(node)
    )
      continue
    // Only text directly inside the node counts. Otherwise a container would be judged with its
    // own colour for words that a child shows in another.
    const hasText = [...node.childNodes].some((child) => child instanceof Text && child.data.trim() !== '')
    if (hasText) {
      const behind = around(node).map((each) => getComputedStyle(each).backgroundColor)
      // Sorted so that the lighter comes first, whichever of text and ground it is; the ratio is
      // thus at least 1.
      const [text, ground] = [seen(...behind, getComputedStyle(node).color), seen(...behind)]
        .map(luminance)
        .sort((a, b) => b - a) as [number, number]
      // Black on white gives 1.05 / 0.05 = 21. Grey #777 on white gives about 4.48 and is a fault,
      // although the message rounds it to 4.5.
      const contrast = (text + 0.05) / (ground + 0.05)
      if (contrast < READABLE) faults.add(`${nameOf(node)} has a contrast of ${contrast.toFixed(1)}`)
    }
    if (node.matches('button, a[href], input, select, textarea')) {
      const { width, height } = node.getBoundingClientRect()
      // Rounding forgives fractions of a pixel: 43.6 counts as 44 and passes, 43.4 counts as 43
      // and doesn't.
      if (Math.round(width) < FINGER || Math.round(height) < FINGER)
        faults.add(`${nameOf(node)} is ${Math.round(width)} × ${Math.round(height)}`)
    }
  }
  // Leaves what tells the frames apart: `?group=Tabs&platform=md&dark=false` becomes
  // `?platform=md&dark=false`.
  const look = location.search.replace(/group=\w*&/, '')
  return [...faults].map((fault) => `${look}: ${fault}`)
}
