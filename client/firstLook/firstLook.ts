// What the page shows until the app's screens stand: the first one, and over it another that the user has opened there. It ends
// when the app says so: each screen takes the place of its look in one frame, and gets what the user has typed, scrolled and
// tapped there.

import { FILLING } from '../../common/screens'
import { afterNextFrame } from '../browser/frames'
import type { MainFrame } from '../mainFrame'
import type { Container } from '../widgets/base/container'

/** The id of the node. */
export const FIRST_LOOK = 'first-look'
export const TAPPABLE = 'button, input, [tabindex="0"]'
/** The looks of single screens, from the first screen's up. */
export const SCREENS = ':scope > ion-page'

/** An iPad says that it is a Mac, so the server has sent it the look of other devices. */
export function isHiddenPad(): boolean {
  return /Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 0
}

const FRAME = 16
/**
 * So many frames pass until the next row of the screen arrives in the page, at most. They aren't milliseconds, because on a
 * slow phone the app may need seconds for one of them.
 */
const PATIENCE = 60
/** So many frames pass until the app opens the screen that was tapped, at most. */
const LONGEST_OPENING = 180
/** Milliseconds for which a finger may stay on the look. */
const LONGEST_TOUCH = 5000

/**
 * The rows that the page has brought with its look. Nothing when the browser hasn't asked the server for the page: a tab
 * that it restores may be a week old.
 */
export function readFirstRows(): string | undefined {
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return visit?.transferSize ? document.querySelector(`#${FIRST_LOOK} > script`)?.textContent : undefined
}

/**
 * Answers once people see the first screen, and the one that the user has opened in the look: whether the user has begun
 * something. What the app does next would hold up that frame.
 */
export async function endFirstLook(frame: MainFrame, { cbId }: { cbId?: string }): Promise<void> {
  const look = document.getElementById(FIRST_LOOK)
  let isUsed = false
  if (look) {
    const pages = (): HTMLElement[] =>
      [...frame.client.root.querySelectorAll<HTMLElement>('ion-page')].filter((node) => !look.contains(node))
    isUsed = await exchangeScreens(frame, look, pages)
    look.remove()
    await new Promise<void>(afterNextFrame)
  }
  frame.sendAnswer(cbId, { res: isUsed })
}

async function exchangeScreens(
  frame: MainFrame,
  look: HTMLElement,
  pages: () => HTMLElement[],
): Promise<boolean> {
  let isUsed = false
  let page = pages().at(-1)
  for (;;) {
    const screen = look.querySelector<HTMLElement>(SCREENS)
    if (!screen || !page) return isUsed
    await rowsOf(page, screen)
    await lifted(look)
    // Lists would still bring their first row into sight, where the user has scrolled on.
    for (const object of frame.client.eleMap.values()) (object as Partial<Container>).stopScrolling?.()
    const goesOn = exchange(look, screen, page)
    isUsed ||= goesOn
    // The tap that has shown the look of another screen now opens that screen.
    page = goesOn ? await following(page, look, pages) : undefined
  }
}

/** The page that comes after this one. Nothing when the app doesn't open any, and says why. */
async function following(
  page: HTMLElement,
  look: HTMLElement,
  pages: () => HTMLElement[],
): Promise<HTMLElement | undefined> {
  for (let frames = 0; look.querySelector(SCREENS) && frames < LONGEST_OPENING; frames++) {
    const next = pages().at(-1)
    if (next !== page) return next
    await nextFrame()
  }
  return undefined
}

/** Resolves when the page has all rows of the look, or gets no more: some may have gone since. Also when the look has gone. */
async function rowsOf(page: HTMLElement, look: HTMLElement): Promise<void> {
  const rows = Array.from(look.querySelectorAll('[role=button], .item'), ({ textContent }) => textContent)
  let shown = ''
  for (let calm = 0; look.isConnected && calm < PATIENCE; calm++) {
    const { textContent } = page
    if (rows.every((text) => textContent.includes(text))) return
    if (textContent !== shown || page.querySelector(`.${FILLING}`)) [shown, calm] = [textContent, 0]
    await nextFrame()
  }
}

/** Resolves when no finger touches the look, so that each tap is either the look's or the screen's. */
async function lifted(look: HTMLElement): Promise<void> {
  const start = performance.now()
  while (look.dataset.touched && performance.now() - start < LONGEST_TOUCH) await nextFrame()
}

function nextFrame(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, FRAME))
}

/** Puts the page in the place of its look, which may be closed meanwhile. Gives whether the user has begun something there. */
function exchange(look: HTMLElement, screen: HTMLElement, page: HTMLElement): boolean {
  if (!screen.isConnected) return false
  const focused = screen.contains(document.activeElement) ? document.activeElement : null
  const input = screen.querySelector('input')
  const typed = input?.value || input === focused ? input : null
  const [findFocused, findTapped, findField] = [focused, screen.querySelector('[aria-busy]'), typed].map(
    (node) => finderOf(screen, node),
  )
  const scrolled = [...screen.querySelectorAll('*')]
    .filter((node) => node.scrollTop || node.scrollLeft)
    .map((node) => [wordsOf(node), { top: node.scrollTop, left: node.scrollLeft }] as const)
  screen.remove()
  // The page is hidden below the look, and hidden nodes show no text and take no focus.
  look.classList.add('uncovers')
  for (const [words, place] of scrolled)
    page.querySelector(words)?.scrollTo({ ...place, behavior: 'instant' })
  const field = findField!(page)
  if (typed?.value && field instanceof HTMLInputElement) {
    field.value = typed.value
    field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  const toFocus = findFocused!(page)
  // A title only takes it so.
  if (toFocus && toFocus.tabIndex < 0) toFocus.tabIndex = -1
  toFocus?.focus({ preventScroll: true })
  if (toFocus === field && toFocus instanceof HTMLInputElement)
    toFocus.setSelectionRange(typed!.selectionStart, typed!.selectionEnd)
  const tapped = findTapped!(page)
  if (tapped instanceof HTMLInputElement) tapped.dispatchEvent(new Event('change', { bubbles: true }))
  else tapped?.click()
  look.classList.remove('uncovers')
  return Boolean(tapped ?? toFocus)
}

/**
 * Finds the node of the screen that shows the same. Where several do, their order decides. Nothing when it isn't there any
 * more.
 */
function finderOf(look: Element, node: Element | null): (page: Element) => HTMLElement | undefined {
  if (!node) return () => undefined
  const sign = signOf(node)
  const kind = node.matches(TAPPABLE) ? TAPPABLE : node.localName
  const alike = (root: Element): HTMLElement[] =>
    [...root.querySelectorAll<HTMLElement>(kind)].filter((other) => signOf(other) === sign)
  const known = alike(look)
  return (page) => {
    const found = alike(page)
    return found.length === known.length ? found[known.indexOf(node as HTMLElement)] : undefined
  }
}

/** What people see of it and of the banner that it belongs to, and what a screen reader says. */
function signOf(node: Element): string {
  const { tagName, title, innerText, parentElement } = node as HTMLElement
  // Only the slider numbers its banners.
  const label = node.matches('.swiper-slide') ? '' : node.ariaLabel
  const holder = parentElement?.closest('.swiper-slide')
  return [tagName, label, title, innerText.trim(), pictureOf(node), holder && signOf(holder)].join('\n')
}

/** The server may have several names: only the rest of the address is the same in both. */
function pictureOf(node: Element): string {
  const { style, dataset } = node as HTMLElement
  const address = dataset.background ?? /url\("(.*)"\)/.exec(style.backgroundImage)?.[1]
  return address ? new URL(address, document.baseURI).pathname : ''
}

function wordsOf({ tagName, classList }: Element): string {
  return [tagName.toLowerCase(), ...classList].map((word) => CSS.escape(word)).join('.')
}
