// Run before the tests: installs the programs that they need where that can be done, else says which are missing.

import { execFileSync } from 'node:child_process'
import { findChromium, findProgram } from './chromium'

/** By the name of their Debian package. */
function missingPrograms(): string[] {
  return [...(findChromium() ? [] : ['chromium']), ...(findProgram('openssl') ? [] : ['openssl'])]
}

const missing = missingPrograms()
if (missing.length > 0 && process.getuid?.() === 0) {
  const options = { stdio: 'inherit', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } } as const
  try {
    execFileSync('apt-get', ['update', '-qq'], options)
    execFileSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...missing], options)
  } catch (error) {
    console.error(`Installing with apt-get failed: ${String(error)}`)
  }
}
const stillMissing = missingPrograms()
if (stillMissing.length > 0) {
  const names = stillMissing.join(' and ')
  console.error(
    `The tests need ${names}: install what is missing; the setting CHROMIUM names another browser.`,
  )
  process.exit(1)
}
