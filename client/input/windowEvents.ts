// Handles what happens to the window and anywhere in the app: sizes, errors, steps back, the focus and keys.

import { isFailure } from '../../common/pageErrors'
import { loadBrokenPictures } from '../loading/brokenPictures'
import { Element } from '../element/element'
import { getKey, hasOpenMenu } from './keys'
import { firstOf } from '../element/lookups'
import type { MainFrame } from '../mainFrame'
import { isButton } from '../element/focus'
import { findElementFromDomObj } from '../element/nodes'
import { terminate } from '../session/termination'
import { watchTouches } from './touches'
import type { View } from '../view'

const RESIZE_DELAY = 100

export function attachWindowEvents(frame: MainFrame): void {
  const { client } = frame
  watchSize(frame)
  watchFocus(frame)
  watchTouches(frame)
  frame.taps.watch()
  client.root.addEventListener('submit', keepPage)
  window.addEventListener('online', loadBrokenPictures)
  window.addEventListener('popstate', (event) => onHistoryPop(frame, event), true)
  // When the application side runs in this page, its own handler reports errors.
  if (!client.isOffline()) window.addEventListener('error', (event) => reportPageError(frame, event))
}

/** Enter in a field would send the form around it, and so leave the app. */
function keepPage(event: SubmitEvent): void {
  const form = event.target as HTMLFormElement
  if (!form.hasAttribute('action')) event.preventDefault()
}

function watchSize(frame: MainFrame): void {
  const { client, device } = frame
  let timer: ReturnType<typeof setTimeout> | undefined
  window.addEventListener('resize', (event) => {
    device.updateProp()
    clearTimeout(timer)
    timer = setTimeout(() => {
      for (const view of frame.views) view.onResize(event)
      const { clientWidth: width, clientHeight: height } = client.root
      frame.sendEvents([{ id: 'onResize', content: { width, height } }])
      // The phone's keyboard may cover the field for which it has opened.
      const field = document.activeElement
      if (device.operatingSystem === 'android' && field?.matches('input, textarea')) {
        field.scrollIntoView({ block: 'nearest' })
      }
    }, RESIZE_DELAY)
  })
}

function watchFocus(frame: MainFrame): void {
  const { client } = frame
  const elementOf = (event: Event): Element | undefined => {
    const object = findElementFromDomObj(client, event.target)
    return object instanceof Element ? object : undefined
  }
  client.root.addEventListener(
    'focus',
    (event) => {
      const element = elementOf(event)
      element?.view.setActiveElement(element)
      if (element?.usePopupError && !element.errorPopup) element.drawErrorPopup()
    },
    true,
  )
  client.root.addEventListener('blur', (event) => elementOf(event)?.closePopup(), true)
  // With a tab index the root can have the focus, so that keys reach it. The Tab key passes it by.
  client.root.tabIndex = -1
  client.root.style.outline = 'none'
  client.root.addEventListener('keydown', (event) => onKeyDown(frame, event))
  // Nothing has the focus. This is so at the start, or after the focused element has gone.
  document.body.addEventListener('keydown', (event) => {
    if (event.target === document.body) onKeyDown(frame, event)
  })
}

/**
 * When the focused element doesn't need a key, another element may react to it. `box`: lies over the page, so only what
 * it holds can.
 */
export function onKeyDown(frame: MainFrame, event: KeyboardEvent, box?: Element): void {
  for (const tooltip of frame.tooltips) tooltip.hide()
  const object = findElementFromDomObj(frame.client, event.target)
  const element = object instanceof Element ? object : undefined
  if (element?.handleKeyDown(event)) return
  const key = getKey(event)
  if (isForBrowser(key, event.target)) return
  const views = element ? [element.view] : frame.views.filter(isInReach).toReversed()
  const found = box
    ? box.findElementToActivate(key, new Set())
    : firstOf(views, (view) => view.findElementToActivate(key))
  if (!found) return
  event.preventDefault()
  const place = document.activeElement
  found.activate()
  // Whoever saves with Ctrl+S or F2 in the middle of a sentence writes on. Enter ends that, and other keys lead to a field or a menu.
  const writesOn = key !== 'ENTER' && isButton(found.domObj) && document.activeElement === found.domObj
  if (writesOn && place instanceof HTMLElement) place.focus({ preventScroll: true })
}

/** It presses the button or link that has the focus, also where that is only a part of a widget, and closes an open menu. */
function isForBrowser(key: string, target: EventTarget | null): boolean {
  if (key === 'ESC') return hasOpenMenu(document)
  return key === 'ENTER' && target instanceof HTMLElement && target.matches('button, a[href]')
}

function onHistoryPop(frame: MainFrame, event: PopStateEvent): void {
  // In a native shell the first entry has no state. Going back to it means leaving the app.
  if (!event.state && frame.device.isMobile && window.parent !== window) terminate(frame)
  else frame.sendEvents([{ id: 'onHistoryPop', content: event.state as unknown }])
}

function reportPageError(frame: MainFrame, event: ErrorEvent): void {
  if (!isFailure(event.message)) return
  const { message, stack } = (event.error ?? {}) as Partial<Error>
  const error = {
    message: message ?? event.message,
    stack: stack ?? `${event.filename}:${event.lineno}.${event.colno}`,
  }
  frame.sendEvents([{ id: 'onUpdateElementError', content: { error } }])
}

/** Views below a modal dialog can't be reached. */
function isInReach(view: View): boolean {
  return !view.getRootObject()?.closest('[inert]')
}
