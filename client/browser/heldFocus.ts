// Whoever uses keys or a screen reader is where the focus is. When the app takes that away, what comes next gets the focus.
// Otherwise he would begin again at the top of the page.

import { FIRST_LOOK } from '../firstLook/firstLook'
import { isShown } from './shown'

/** What people press. In a field, a phone would open its keyboard. */
export const PRESSED = 'button:enabled, a[href], [tabindex="0"]:not(input, textarea)'

/** Must be called before the page is changed. The function that it gives must be called afterwards. */
export function holdFocus(root: HTMLElement): () => void {
  const focused = document.activeElement
  // The app is built below it. To look whether it is still shown would have the browser lay out the page each time.
  if (focused?.closest(`#${FIRST_LOOK}`)) return () => undefined
  const places: (readonly [parent: Element, at: number])[] = []
  for (let node = focused; node && node !== root && root.contains(node); node = node.parentElement)
    places.push([node.parentElement!, [...node.parentElement!.children].indexOf(node)])
  return () => {
    const { activeElement } = document
    const isLost = activeElement === focused || activeElement === document.body
    if (places.length === 0 || !isLost || isShown(focused!)) return
    for (const [parent, at] of places.filter(([parent]) => isShown(parent))) {
      const nodes = [...parent.children]
      const next = [...nodes.slice(at), ...nodes.slice(0, at).reverse()].flatMap(pressedIn).find(isShown)
      if (next) {
        next.focus({ preventScroll: true })
        return
      }
    }
  }
}

const pressedIn = (node: Element): HTMLElement[] =>
  [node as HTMLElement, ...node.querySelectorAll<HTMLElement>(PRESSED)].filter((one) => one.matches(PRESSED))
