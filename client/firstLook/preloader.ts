// Runs first in a page with a first look. On a first visit most of the time goes to the network, so the scripts of the app are
// asked for at once. Where the browser has kept them it would read them before it shows anything, so they wait for the first
// look there.

import { APP_COOKIE, hasCookie, siteStorage } from '../browser/storage'
import { isHiddenPad } from './firstLook'
import { preload, preloadCookies, scripts } from '../page/appScripts'
import { areKept } from './keptScripts'

preloadCookies()
if (!areKept()) preload(`${scripts.app} ${scripts.parts}`)

// The end of the page removes a look that is wrong for its visitor. Until then it would flash.
const wrong = isHiddenPad()
  ? ['[data-unless]']
  : Object.keys(siteStorage() ?? {})
      .filter((key) => key.startsWith(APP_COOKIE) && hasCookie(key.slice(APP_COOKIE.length)))
      .map((key) => `[data-unless~="${key.slice(APP_COOKIE.length)}"]`)
if (wrong.length > 0) {
  const style = document.createElement('style')
  style.textContent = `${wrong.join()}{visibility:hidden}`
  document.head.append(style)
}
