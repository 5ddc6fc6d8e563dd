// Runs before the tests. It installs missing programs if it can, and otherwise names them.

import { execFileSync } from 'node:child_process'
import { findChromium, findProgram } from './chromium'

/** The missing programs, by the names of their Debian packages. */
function missingPrograms(): string[] {
  return [
    ...(findChromium() ? [] : ['chromium']),
    ...(findProgram('openssl') ? [] : ['openssl']),
    ...(findProgram('mariadbd') ? [] : ['mariadb-server']),
  ]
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
