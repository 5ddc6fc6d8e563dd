// A box beside its button, which the button opens and closes. A press elsewhere or Escape closes it, too.

import { placeBeside } from './placement'
import type { Beside } from './placement'

const ITEMS = 'button:enabled, a[href]'

export const isOpen = (box: HTMLElement): boolean => box.matches(':popover-open')

/** Gives a function that takes the box from the button again. */
export function openedBy(
  button: HTMLElement,
  box: HTMLElement,
  place: () => Beside = () => ({}),
): () => void {
  const listening = new AbortController()
  const { signal } = listening
  box.popover = 'auto'
  button.ariaExpanded = 'false'
  // The press on the button has already closed the box when the click comes.
  let wasOpen = false
  button.addEventListener('pointerdown', () => (wasOpen = isOpen(box)), { signal })
  button.addEventListener(
    'click',
    () => {
      if (isOpen(box)) box.hidePopover()
      else if (!wasOpen) openBeside(button, box, place())
      wasOpen = false
    },
    { signal },
  )
  box.addEventListener('toggle', () => (button.ariaExpanded = String(isOpen(box))), { signal })
  return () => {
    listening.abort()
    button.ariaExpanded = null
  }
}

export function openBeside(button: HTMLElement, box: HTMLElement, place: Beside = {}): void {
  box.popover = 'auto'
  if (!isOpen(box)) box.showPopover()
  placeBeside(button, box, place)
  box.querySelector<HTMLElement>(ITEMS)?.focus({ preventScroll: true })
}

/** Makes the box a menu: arrow keys go through its items, and a choice closes it. */
export function likeMenu(box: HTMLElement): void {
  box.role = 'menu'
  box.addEventListener('keydown', (event) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (!step) return
    event.preventDefault()
    const items = [...box.querySelectorAll<HTMLElement>(ITEMS)]
    const at = items.indexOf(document.activeElement as HTMLElement)
    items.at((at + step) % items.length)?.focus()
  })
  // An item that tells its click keeps it for itself.
  const close = ({ target }: Event): void => {
    if (target instanceof Element && target.closest(ITEMS)) box.hidePopover()
  }
  box.addEventListener('click', close, true)
}
