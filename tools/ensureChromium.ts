// Run before the tests: installs Chromium where that can be done, else says in one line what is missing.

import { findChromium, installChromium } from './chromium'

if (!findChromium()) {
  const isRoot = process.getuid?.() === 0
  try {
    if (isRoot) installChromium()
  } catch (error) {
    console.error(`Installing Chromium with apt-get failed: ${String(error)}`)
  }
  if (!findChromium()) {
    console.error('The browser tests need Chromium: install it, or name it in the setting CHROMIUM.')
    process.exit(1)
  }
}
