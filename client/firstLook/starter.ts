// Starts the app from the end of a page that already shows how the first screen will look. This lets it answer to taps, and
// remembers the last one until the app runs.

import { loadScripts } from '../../common/lostScripts'
import { afterNextFrame } from '../browser/frames'
import { hasCookie } from '../browser/storage'
import { FIRST_LOOK, isHiddenPad, SCREENS, TAPPABLE } from './firstLook'
import { addScript, preload, scripts } from '../page/appScripts'
import { areKept, noteKept } from './keptScripts'

/** Some pages have none: there may be nothing to show, or the cloud is busy. */
const look = document.getElementById(FIRST_LOOK)
const CLICK_DELAY = 100
/** Milliseconds in which nobody has seen a screen yet. A tap there is the second one on what has opened or closed it. */
const DECISION = 400
let turnedAt = -Infinity

if (look && isRight(look)) {
  changeWords(look)
  listen(look)
  // The first look is on the screen and takes taps before the scripts need all of the phone's time.
  afterNextFrame(() => afterNextFrame(startApp))
  showPictures(look)
} else {
  look?.remove()
  startApp()
}

/** Whoever was on another screen comes back to it, and others see another language. */
function isRight(look: HTMLElement): boolean {
  const { unless = '' } = look.querySelector<HTMLElement>('[data-unless]')?.dataset ?? {}
  return !isHiddenPad() && !unless.split(' ').some(hasCookie)
}

/** Some elements have other class words where the app keeps a cookie. */
function changeWords(look: HTMLElement): void {
  for (const { classList, dataset } of look.querySelectorAll<HTMLElement>('[data-cookie]'))
    if (hasCookie(dataset.cookie!)) for (const word of dataset.words!.split(' ')) classList.toggle(word)
}

function listen(look: HTMLElement): void {
  noteFingers(look)
  // The app may already hold back taps for a wait that nobody sees yet. This listener comes before.
  const onClick = ({ target, timeStamp }: Event): void => {
    const node = look.contains(target as Node) && (target as Element).closest<HTMLElement>(TAPPABLE)
    if (!node || timeStamp - turnedAt < DECISION) return
    if (node.matches('.back-button')) stepBack()
    // The app would come too late: browsers open windows only just after a tap.
    else if (node.dataset.address) window.open(node.dataset.address, '_blank', 'noopener')
    else choose(node, node.matches('input') ? undefined : node)
  }
  addEventListener('click', onClick, true)
  look.addEventListener('keydown', (event) => {
    const { key, timeStamp } = event
    const node = event.target as HTMLElement
    // Buttons make clicks of keys.
    if ((key !== 'Enter' && key !== ' ') || !node.matches(TAPPABLE) || node.matches('button')) return
    if (node.matches('input')) {
      if (key === 'Enter' && node.value.trim()) choose(node, node)
      return
    }
    // The blank would also scroll.
    event.preventDefault()
    if (!event.repeat && timeStamp - turnedAt >= DECISION) choose(node, node)
  })
  look.addEventListener('input', ({ target }) => choose(target as Element))
  const first = look.querySelector<HTMLElement>(SCREENS)!
  const goBack = (event: Event): void => {
    const opened = [...look.querySelectorAll(SCREENS)].find((screen) => screen !== first)
    opened?.remove()
    if (!look.querySelector(SCREENS)) look.remove()
    const tapped = first.querySelector<HTMLElement>('[aria-busy]')
    // Without the first screen's look, the app has heard of the tap already, and takes the step back, too.
    if (!tapped || !first.isConnected) return
    event.stopImmediatePropagation()
    if (opened) turnedAt = performance.now()
    first.inert = false
    tapped.focus()
    choose(first)
  }
  addEventListener('popstate', goBack, true)
}

/** The step comes a little later. Until then, another tap would leave the app. */
function stepBack(): void {
  turnedAt = performance.now()
  history.back()
}

/** Remembers the last tap on a screen. `near`: something on that screen. */
function choose(near: Element, tapped?: Element): void {
  const screen = near.closest<HTMLElement>('ion-page')!
  screen.querySelector('[aria-busy]')?.removeAttribute('aria-busy')
  tapped?.setAttribute('aria-busy', 'true')
  if (!tapped) return
  const next = tapped.querySelector('template')
  if (next) open(screen, next)
  else {
    // Whoever doesn't want to wait for it steps back, and would leave the app.
    if (!history.state) history.pushState({}, '')
    loadOtherScreens()
  }
}

/** Shows the look of the screen that the tap opens. */
function open(screen: HTMLElement, { content }: HTMLTemplateElement): void {
  turnedAt = performance.now()
  screen.inert = true
  const opened = content.firstElementChild!.cloneNode(true) as HTMLElement
  changeWords(opened)
  screen.after(opened)
  showPictures(opened)
  // A screen reader says where its user is.
  opened.querySelector<HTMLElement>('h2')?.focus()
  history.pushState({}, '')
}

/** A tap is lost when its node goes before the finger is lifted. The browser sends the click a little later. */
function noteFingers(look: HTMLElement): void {
  const lift = (): void => {
    delete look.dataset.touched
  }
  look.addEventListener('pointerdown', () => (look.dataset.touched = 'true'))
  addEventListener('pointerup', () => setTimeout(lift, CLICK_DELAY))
  addEventListener('pointercancel', lift)
}

/** A tap will open another screen, whose scripts the app loads only after the first one. */
function loadOtherScreens(): void {
  preload(scripts.others)
  scripts.others = ''
}

function startApp(): void {
  if (areKept()) preload(scripts.parts)
  loadScripts(addScript).then(noteKept, reportError)
}

/** They come when they are in sight. All others would take the time of the network from the scripts. */
function showPictures(look: HTMLElement): void {
  const observer = new IntersectionObserver((nodes) => {
    for (const { isIntersecting, target } of nodes) {
      if (!isIntersecting) continue
      observer.unobserve(target)
      const { style, dataset } = target as HTMLElement
      if (dataset.background) style.backgroundImage = `url('${dataset.background}')`
      else (target as HTMLImageElement).src = dataset.src!
    }
  })
  for (const node of look.querySelectorAll('[data-background], [data-src]')) observer.observe(node)
}
