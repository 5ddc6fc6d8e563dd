// Opens addresses for the apps: pages in a browser over the launcher, all others with the phone's own apps.

import { Capacitor, registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import type { Adapter } from './adapter'
import { inBackground } from '../launcher/background'

/** Their packages belong to shell/package.json. */
const Browser = registerPlugin<{ open(options: { url: string }): Promise<void>; close(): Promise<void> }>(
  'Browser',
)
const AppLauncher = registerPlugin<{ openUrl(options: { url: string }): Promise<unknown> }>('AppLauncher')
const FileViewer = registerPlugin<{
  openDocumentFromUrl(options: { url: string }): Promise<void>
  openDocumentFromLocalPath(options: { path: string }): Promise<void>
}>('FileViewer')

const PAGE = /^https?:/i
const SCRIPT = /^\s*(javascript|data|vbscript):/i
/** How the launcher's pages name files of the phone. */
const OWN_FILE = /^https?:\/\/localhost\/_capacitor_file_|^capacitor:\/\/localhost\/_capacitor_file_/

export function inappbrowser(): Adapter {
  let isOpen = false
  return {
    operations: {
      async open({ href, target, options }) {
        const url = encoded(plainText(href ?? ''))
        // Such an address would run in the launcher's page.
        if (SCRIPT.test(url)) throw new Error('Invalid address')
        if (!Capacitor.isNativePlatform()) {
          openWindow(url)
          return
        }
        const isPdf = /\.pdf$/i.test(url.split('?')[0]!) && Capacitor.getPlatform() === 'android'
        const isFile = /(dialog|mime)=yes/.test(plainText(options ?? ''))
        if (OWN_FILE.test(url))
          await FileViewer.openDocumentFromLocalPath({ path: decodeURIComponent(url.replace(OWN_FILE, '')) })
        else if (isFile || (isPdf && target !== '_system')) await FileViewer.openDocumentFromUrl({ url })
        else if (target === '_system' || !PAGE.test(url)) await AppLauncher.openUrl({ url })
        else {
          isOpen = true
          await Browser.open({ url })
        }
      },
    },
    stopApp() {
      // Only iPhones let the launcher close it.
      if (isOpen && Capacitor.getPlatform() === 'ios') inBackground(Browser.close())
      isOpen = false
    },
  }
}

/** Phones refuse addresses with blanks and accents, as people write them. */
function encoded(address: string): string {
  return URL.canParse(address) ? new URL(address).href : address
}

function openWindow(url: string): void {
  // Mail and telephone links open no window of their own.
  if (PAGE.test(url)) window.open(url, '_blank', 'noopener')
  else location.assign(url)
}
