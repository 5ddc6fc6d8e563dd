// One headless Chromium for a test file.

import { chromium } from 'playwright-core'
import type { Browser } from 'playwright-core'
import { findChromium } from '../../tools/chromium'

export async function launchBrowser(): Promise<Browser> {
  const executablePath = findChromium()
  if (!executablePath) throw new Error('The browser tests need Chromium: name it in the setting CHROMIUM.')
  return chromium.launch({
    executablePath,
    // The parts of a date stand in the order of the browser's own language.
    env: { ...process.env, LANGUAGE: 'en' },
    // Without these Chromium calls home, which a closed network refuses many times over.
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--no-first-run',
    ],
  })
}
