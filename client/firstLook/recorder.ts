// Runs in the page before all other scripts. The page already shows how the first screen will look; this lets it answer
// to taps, and remembers the last one until the app runs.

import { parseObject, isRecord } from '../../common/values'
import { patientFetch } from '../patientFetch'
import { siteStorage } from '../storage'
import { FIRST_LOOK, TAPPABLE } from './firstLook'
import { areKept, noteKept, preload, scripts } from './scripts'

const look = document.getElementById(FIRST_LOOK)!
/** On wider pages the menu stands beside the first screen. */
const WIDEST = 768
const CLICK_DELAY = 100
/** Milliseconds before the page is loaded once more, when that hasn't brought its scripts. */
const NEXT_TRY = 2000
/** The first repetition may only get the failures of the preloaded parts. */
const MOST_TRIES = 3

if (isRight()) {
  changeWords()
  listen()
  // The first look is on the screen and takes taps before the scripts need all of the phone's time.
  afterNextFrame(() => afterNextFrame(startApp))
} else {
  look.remove()
  startApp()
}

/** An iPad says that it is a Mac. Whoever was on another screen comes back to it, and others see another language. */
function isRight(): boolean {
  const isHiddenPad = /Macintosh/.test(navigator.userAgent) && navigator.maxTouchPoints > 0
  const { unless = '' } = look.querySelector<HTMLElement>('[data-unless]')?.dataset ?? {}
  return innerWidth <= WIDEST && !isHiddenPad && !unless.split(' ').some(hasCookie)
}

/** Some elements have other class words where the app keeps a cookie. */
function changeWords(): void {
  for (const { classList, dataset } of look.querySelectorAll<HTMLElement>('[data-cookie]'))
    if (hasCookie(dataset.cookie!)) for (const word of dataset.words!.split(' ')) classList.toggle(word)
}

/** The app's cookies are in the page's storage: see `lscookies`. */
function hasCookie(name: string): boolean {
  const kept = parseObject(siteStorage()?.getItem(`lscookie-${name}`))
  return isRecord(kept) && Boolean(kept.value) && Number(kept.expiry) > Date.now() / 1000
}

function listen(): void {
  noteFingers()
  let tapped: Element | undefined
  const choose = (node: Element | undefined): void => {
    if (node && !node.matches('[data-opens=at-once]')) loadOtherScreens()
    tapped?.removeAttribute('aria-busy')
    tapped = node
    tapped?.setAttribute('aria-busy', 'true')
  }
  look.addEventListener('click', ({ target }) => {
    const node = (target as Element).closest(TAPPABLE)
    if (node) choose(node.matches('input') ? undefined : node)
  })
  look.addEventListener('keydown', ({ key, target }) => {
    const node = target as HTMLElement
    if (key !== 'Enter' && key !== ' ') return
    if (node.matches('input')) {
      if (key === 'Enter' && node.value.trim()) choose(node)
    } else if (!node.matches('button')) choose(node)
  })
  look.addEventListener('input', () => choose(undefined))
}

/** A tap is lost when its node goes before the finger is lifted. The browser sends the click a little later. */
function noteFingers(): void {
  const lift = (): void => {
    delete look.dataset.touched
  }
  look.addEventListener('pointerdown', () => (look.dataset.touched = 'true'))
  addEventListener('pointerup', () => setTimeout(lift, CLICK_DELAY))
  addEventListener('pointercancel', lift)
}

/** A tap will open another screen, whose scripts the app loads only after the first one. Those of shops come with it. */
function loadOtherScreens(): void {
  preload(scripts.others)
  scripts.others = ''
}

function startApp(): void {
  const [wereKept, link] = [areKept(), document.querySelector<HTMLElement>(`link[href="${scripts.app}"]`)]
  if (wereKept) preload(scripts.parts)
  const script = addScript()
  // Pictures come after the script that people wait for. Where the line must bring that, they begin while it runs.
  if (wereKept || !link) script.addEventListener('load', showPictures)
  else if (link.dataset.arrived) showPictures()
  else link.addEventListener('load', showPictures)
}

function showPictures(): void {
  for (const { style, dataset } of look.querySelectorAll<HTMLElement>('[data-background]'))
    style.backgroundImage = `url('${dataset.background}')`
  for (const image of look.querySelectorAll<HTMLImageElement>('[data-src]')) image.src = image.dataset.src!
}

function addScript(tries = 1): HTMLScriptElement {
  const script = document.createElement('script')
  script.type = 'module'
  script.src = scripts.app
  script.onload = noteKept
  script.onerror = () => followFailure(script.src, tries).catch(reportError)
  document.head.append(script)
  return script
}

/**
 * The network has lost a script, or the page is an old one from the browser's cache and its scripts are gone. Loading it
 * again brings the present one.
 */
async function followFailure(address: string, tries: number): Promise<void> {
  const { ok } = await patientFetch(address, { method: 'HEAD', cache: 'no-store' })
  if (ok && tries < MOST_TRIES) {
    addScript(tries + 1)
    return
  }
  if (isReloaded()) await new Promise((resolve) => setTimeout(resolve, NEXT_TRY))
  location.reload()
}

function isReloaded(): boolean {
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return visit?.type === 'reload'
}

function afterNextFrame(run: () => void): void {
  if (document.hidden) run()
  else requestAnimationFrame(() => setTimeout(run))
}
