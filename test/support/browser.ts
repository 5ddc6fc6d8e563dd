// A headless Chromium, shared by the tests of a file.

import { chromium } from 'playwright-core'
import type { Browser } from 'playwright-core'
import { findChromium, findWholeChromium } from '../../common/programs'
import { lookBeforeTaps } from './looks'
import { PATIENCE } from './patience'

/** Its users look before they tap, and wait for a busy machine. `args`: further ones of Chromium's command line. */
export async function launchBrowser(...args: string[]): Promise<Browser> {
  return withPatience(await launchHastyBrowser(...args))
}

/** The same with notifications. It takes longer. */
export async function launchNotifyingBrowser(): Promise<Browser> {
  return withPatience(await launch(findWholeChromium(), []))
}

function withPatience(browser: Browser): Browser {
  browser.on('context', (context) => context.setDefaultTimeout(PATIENCE))
  lookBeforeTaps(browser)
  return browser
}

/** For those who measure, or decide themselves when to tap. */
export async function launchHastyBrowser(...args: string[]): Promise<Browser> {
  return launch(findChromium(), args)
}

async function launch(executablePath: string | undefined, args: readonly string[]): Promise<Browser> {
  if (!executablePath) throw new Error('The browser tests need Chromium: name it in the setting CHROMIUM.')
  return chromium.launch({
    executablePath,
    // The browser's language decides the order of day, month and year in its fields.
    env: { ...process.env, LANGUAGE: 'en' },
    // Otherwise Chromium asks its maker's servers again and again, which a closed network refuses.
    args: [
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--no-first-run',
      ...args,
    ],
  })
}
