// Taps on the launcher's pages on iOS: they click at once, where the web view may wait for a second tap, and a tap beside
// the fields closes the keyboard.

/** Pixels that the finger may move, and milliseconds that it may stay. */
const DISTANCE = 20
const DURATION = 300
/** How far above the tapped element its delay may stand. */
const LEVELS = 4
/** Fields that no keyboard opens for. */
const WITHOUT_KEYBOARD = ['button', 'checkbox', 'color', 'file', 'image', 'radio', 'range', 'reset', 'submit']
/** Elements of this class leave their taps to the web view. */
const OWN_CLICKS = 'want-click'

export function clickAtOnce(element: HTMLElement): void {
  let start: { id: number; x: number; y: number; time: number } | undefined
  const forget = (): void => void (start = undefined)

  element.addEventListener(
    'touchstart',
    ({ touches, targetTouches }) => {
      const [touch] = touches
      const isTap = touches.length === 1 && targetTouches.length === 1
      start =
        touch && isTap
          ? { id: touch.identifier, x: touch.screenX, y: touch.screenY, time: Date.now() }
          : undefined
    },
    { passive: true },
  )
  element.addEventListener(
    'touchmove',
    ({ touches, changedTouches: [touch] }) => {
      if (!start || !touch) return
      const distance = Math.hypot(touch.screenX - start.x, touch.screenY - start.y)
      if (touches.length !== 1 || touch.identifier !== start.id || distance > DISTANCE) forget()
    },
    { passive: true },
  )
  element.addEventListener('touchcancel', forget, { passive: true })
  element.addEventListener('touchend', (event) => {
    const began = start
    forget()
    if (!began || Date.now() - began.time > DURATION || event.touches.length > 0) return
    const touch = [...event.changedTouches].find(({ identifier }) => identifier === began.id)
    // A tap in the field that has the focus moves the cursor.
    if (touch && touch.target !== document.activeElement) tap(touch, event)
  })
}

function tap(touch: Touch, event: TouchEvent): void {
  const tapped = touch.target as Element
  const target = tapped instanceof SVGUseElement ? tapped : closestInPage(tapped)
  if (!target || target.classList.contains(OWN_CLICKS)) return
  const labelled = target.closest<HTMLLabelElement>(`label:not(.${OWN_CLICKS})`)?.control
  const field = [labelled, target].find(wantsKeyboard)
  const focused = document.activeElement
  if (field) field.focus()
  else {
    if (wantsKeyboard(focused)) focused.blur()
    click(target, touch)
  }
  // The web view's own click would be a second one.
  event.preventDefault()
  event.stopPropagation()
}

/** Drawings can't be clicked themselves. */
function closestInPage(element: Element | null): HTMLElement | undefined {
  while (element && !(element instanceof HTMLElement)) element = element.parentElement
  return element ?? undefined
}

function wantsKeyboard(element: Element | null | undefined): element is HTMLElement {
  if (element instanceof HTMLInputElement) return !WITHOUT_KEYBOARD.includes(element.type)
  return element instanceof HTMLTextAreaElement || element instanceof HTMLSelectElement
}

function click(target: Element, { screenX, screenY, clientX, clientY }: Touch): void {
  const place = { screenX, screenY, clientX, clientY }
  const event = new MouseEvent('click', {
    bubbles: true,
    cancelable: true,
    detail: 1,
    view: window,
    ...place,
  })
  const delay = delayOf(target)
  if (delay > 0) setTimeout(() => target.dispatchEvent(event), delay)
  else target.dispatchEvent(event)
}

/** Milliseconds that an element asks for, to show first that it's pressed. */
function delayOf(target: Element): number {
  let element: Element | null = target
  for (let level = 0; element && level < LEVELS; level++, element = element.parentElement) {
    const delay = element.getAttribute('click-delay')
    if (delay !== null) return Number.parseInt(delay, 10)
  }
  return 0
}
