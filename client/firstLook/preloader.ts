// Runs first in the page. On a first visit most of the time goes to the network, so the scripts of the app are asked for at
// once. Where the browser has kept them it would read them before it shows anything, so they wait for the first look there.

import { APP_COOKIE, hasCookie, hasNoCookies, siteStorage } from '../browser/storage'
import { isHiddenPad } from './firstLook'
import { areKept, preload, scripts } from './scripts'

// The app will begin by asking the host for them. Behind its scripts, the answer would come last.
const storage = siteStorage()
if (storage && hasNoCookies(storage)) {
  const link = Object.assign(document.createElement('link'), { rel: 'preload', as: 'fetch', href: 'kept' })
  link.crossOrigin = ''
  document.head.append(link)
}
if (!areKept()) preload(`${scripts.app} ${scripts.parts}`)

// The end of the page removes a look that is wrong for its visitor. Until then it would flash.
const wrong = isHiddenPad()
  ? ['[data-unless]']
  : Object.keys(storage ?? {})
      .filter((key) => key.startsWith(APP_COOKIE) && hasCookie(key.slice(APP_COOKIE.length)))
      .map((key) => `[data-unless~="${key.slice(APP_COOKIE.length)}"]`)
if (wrong.length > 0) {
  const style = document.createElement('style')
  style.textContent = `${wrong.join()}{visibility:hidden}`
  document.head.append(style)
}
