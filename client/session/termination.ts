// Ends the renderer, and tells the session when the page goes away.

import { webAddress } from '../browser/addresses'
import type { Client } from '../client'
import type { MainFrame } from '../mainFrame'
import { tabStorage } from '../browser/storage'

/**
 * Milliseconds. Some web views report that the page goes away when the user follows a "tel:" or "mailto:" link, which
 * isn't so.
 */
const LINK_DELAY = 100
const RENDERER_PAGE = 'client/index'
/** With these the page finds its session again after a reload. */
export const KEPT_IDS = ['sid', 'cid', 'exitUrl'] as const

export function terminate(frame: MainFrame, skipClose = false): void {
  const { client, device, theme } = frame
  client.terminating = true
  if (client.isOffline()) client.proxy?.stopApplication?.()
  if (device.insideShell) {
    device.postToShell('appStopped')
    return
  }
  for (const name of KEPT_IDS) tabStorage()?.removeItem(name)
  const exitUrl = typeof theme?.exitUrl === 'string' ? theme.exitUrl : ''
  if (exitUrl === 'reload') {
    const end = location.href.indexOf(RENDERER_PAGE)
    if (end < 0) location.reload()
    else location.assign(location.href.slice(0, end))
  } else if (webAddress(exitUrl)) {
    location.assign(exitUrl)
  } else {
    if (!skipClose) window.top?.close()
    if (client.exitUrl) location.assign(client.exitUrl)
  }
}

/** The page leaves another's session: for the address that the app has named, or else for a session of its own. */
export function leaveSession({ exitUrl }: Client): void {
  for (const name of KEPT_IDS) tabStorage()?.removeItem(name)
  if (webAddress(exitUrl)) location.assign(exitUrl)
  else location.reload()
}

export function sendTermination(frame: MainFrame): void {
  if (!followsLink(frame)) frame.sendEvents([{ id: 'onTerminate' }])
}

function followsLink({ lastClickTime }: MainFrame): boolean {
  const { activeElement } = document
  return (
    activeElement instanceof HTMLAnchorElement &&
    !activeElement.href.includes('http') &&
    Date.now() - lastClickTime < LINK_DELAY
  )
}
