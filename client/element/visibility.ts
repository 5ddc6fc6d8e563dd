// Shows and hides elements, and lets their animations play when there are some.

import type { Element } from './element'
import type { AnimationTrigger } from '../ports'

export function applyVisibility(element: Element, visible: boolean): void {
  if (element.visible === visible) return
  element.visible = visible
  if (visible) show(element)
  else hide(element)
  element.visibilityChanged(visible)
}

export function hasTrigger(element: Element, trigger: AnimationTrigger): boolean {
  if (!element.animations || element.animate === false) return false
  return element.client.animator?.has(element, trigger) ?? false
}

/** True when an animation plays, which then ends the change itself. */
export function playTrigger(element: Element, trigger: AnimationTrigger): boolean {
  if (!hasTrigger(element, trigger)) return false
  element.client.animator?.play(element, trigger)
  return true
}

function show(element: Element): void {
  const root = element.getRootObject()
  if (root.style.display !== 'none' || element.oldDisplay === 'none') return
  if (root.isConnected && playTrigger(element, 'enter')) return
  root.style.display = element.oldDisplay ?? ''
  element.oldDisplay = undefined
}

function hide(element: Element): void {
  const root = element.getRootObject()
  if (root.style.display === 'none') return
  if (root.isConnected && !element.startHidden && playTrigger(element, 'exit')) return
  element.oldDisplay = root.style.display
  root.style.display = 'none'
}
