// Opens addresses: web pages, files to save or print, and links that open another app of the phone.

import { APP_SCHEMES, abs, isScriptAddress } from './addresses'
import type { MainFrame } from '../mainFrame'
import { printFile, readPrintOptions } from './printing'
import { tabStorage } from './storage'

export interface OpenRequest {
  href?: string
  /** The name of the window or of the saved file. For "print", the options of the printed page as JSON. */
  target?: string | number
  /** "close", "save", "print", or the features of the window. */
  options?: string
  cbId?: string
  /** For a file in the native shell's own file system. */
  shelldriver?: { type: string }
}

/**
 * Other apps take these, and the page stays. A window of their own would stand empty, and browsers refuse it when a slow phone
 * comes to it a second after the tap.
 */
const STAYS = /^(tel|mailto|sms):/
const MAPS = 'https://maps.apple.com'
const MAP_ADDRESS = /^https?:\/\/maps\.apple\.com/

export function openAddress(frame: MainFrame, request: OpenRequest): void {
  const { client, device } = frame
  const { options, cbId } = request
  if (!request.href || isScriptAddress(request.href)) {
    frame.sendAnswer(cbId, { res: false })
    return
  }
  let href = abs(client, request.href)
  let target = request.target === undefined ? undefined : String(request.target)
  const inShell = device.isMobile && device.insideShell
  if (target === undefined && opensAnotherApp(href)) {
    target = inShell ? '_system' : '_self'
    href = mapAddress(href, device.operatingSystem, inShell)
  }
  if (target === '_system' && !inShell && STAYS.test(href)) target = '_self'
  if (inShell) {
    device.postToShell({ obj: 'device-inappbrowser', id: 'open', cnt: { ...request, href, target } })
    frame.sendAnswer(cbId, { res: true })
  } else if (options === 'print') {
    printFile(href, readPrintOptions(target)).then(
      () => frame.sendAnswer(cbId, { res: true }),
      (error: unknown) => {
        console.error(`Printing ${href} failed:`, error)
        frame.sendAnswer(cbId, { res: false })
      },
    )
  } else {
    frame.sendAnswer(cbId, { res: openInBrowser(frame, href, target, options) })
  }
}

function openInBrowser(
  frame: MainFrame,
  href: string,
  target: string | undefined,
  options: string | undefined,
): true | undefined {
  if (options === 'close') {
    const opened = frame.windows.get(target ?? '')
    opened?.close()
    frame.windows.delete(target ?? '')
    return opened && true
  }
  if (options === 'save') {
    saveFile(href, target ?? '')
    return undefined
  }
  return openWindow(frame, href, target, options)
}

function openWindow(
  frame: MainFrame,
  href: string,
  target: string | undefined,
  features: string | undefined,
): true | undefined {
  const opened = withEmptyStorage(() => window.open(href, target, features))
  if (!opened) return undefined
  // Its page could lead this one to a false sign-in, which the user would find when he comes back.
  if (target === '_blank' && new URL(href, location.href).origin !== location.origin) opened.opener = null
  if (target && !target.startsWith('_')) frame.windows.set(target, opened)
  return true
}

/** A new window gets a copy of the session storage. This client's ids must not be in it. */
function withEmptyStorage<T>(open: () => T): T {
  const storage = tabStorage()
  const kept = Object.entries(storage ?? {})
  storage?.clear()
  // The window has its copy on the next turn.
  setTimeout(() => {
    for (const [name, value] of kept) storage?.setItem(name, value as string)
  })
  return open()
}

function saveFile(href: string, name: string): void {
  const link = document.createElement('a')
  link.href = href
  link.download = name
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
}

function opensAnotherApp(href: string): boolean {
  return APP_SCHEMES.some((scheme) => href.startsWith(scheme)) || MAP_ADDRESS.test(href)
}

/** The address of a place in the form that this device's map app understands. */
function mapAddress(href: string, operatingSystem: string, inShell: boolean): string {
  const query = href.indexOf('?q=')
  if (query <= 0) return href
  let address = href
  if (operatingSystem === 'android' && href.indexOf('maps') > 0) address = `geo:0,0${href.slice(query)}`
  if ((operatingSystem === 'ios' || !inShell) && address.startsWith('geo')) {
    address = `${MAPS}/${address.slice(address.indexOf('?q='))}`
  }
  return address
}
