// Shows and hides elements, with their animations. An element that hides stays in the page until they have ended.

import { finishAppearance } from '../animation/triggers'
import type { Element } from './element'

export function applyVisibility(element: Element, isShown: boolean): void {
  const visible = element.parent.takeVisibility(element, isShown, element)
  if (element.visible === visible) return
  element.visible = visible
  finishAppearance(element)
  if (visible) show(element)
  else hide(element)
  element.visibilityChanged(visible)
}

function show(element: Element): void {
  const root = element.getRootObject()
  if (root.style.display !== 'none') return
  root.style.display = element.oldDisplay ?? ''
  element.oldDisplay = undefined
  if (root.isConnected) element.onAnimationTrigger('enter')
}

function hide(element: Element): void {
  const root = element.getRootObject()
  if (root.style.display === 'none') return
  const onEnd = (): void => conceal(element, root)
  if (root.isConnected && !element.startHidden) element.onAnimationTrigger('exit', { onEnd })
  else onEnd()
}

function conceal(element: Element, root: HTMLElement): void {
  const { display } = root.style
  // An element that the app shows is seen, whatever its style says.
  if (display !== 'none') element.oldDisplay = display
  // The app's class words may set the layout, so this style must win over them.
  root.style.setProperty('display', 'none', element.keepsLayout ? '' : 'important')
}

/** Changes the styles of the node. What they say of its layout only counts once the element is shown. */
export function changeStyles(element: Element, node: HTMLElement, change: () => void): void {
  const isHidden =
    element.visible === false && node.style.display === 'none' && node === element.getRootObject()
  if (isHidden) node.style.display = element.oldDisplay ?? ''
  change()
  if (isHidden) conceal(element, node)
}

/** The element has got this node around it, which is hidden and shown from now on. */
export function hideAround(element: Element, node: HTMLElement): void {
  if (element.visible !== false) return
  node.style.setProperty('display', 'none', 'important')
  element.domObj.style.display = element.oldDisplay ?? ''
  element.oldDisplay = undefined
}
