// Whether the browser has kept the scripts of the app.

import { siteStorage } from '../browser/storage'
import { scripts } from '../page/appScripts'

const KEPT = 'appScript'

/** Whether an earlier visit has brought them, so that the browser takes them from its cache. */
export function areKept(): boolean {
  return siteStorage()?.getItem(KEPT) === scripts.app
}

export function noteKept(): void {
  siteStorage()?.setItem(KEPT, scripts.app)
}
