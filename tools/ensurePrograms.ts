// Runs before the tests. It installs missing programs if it can, and otherwise names them.

import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findProgram, findWholeChromium } from '../common/programs'

/** Debian's packages, and whether their program is there. */
const PROGRAMS: Readonly<Record<string, () => unknown>> = {
  chromium: findWholeChromium,
  // Most tests take it, and half the time.
  'chromium-headless-shell': () => process.env.CHROMIUM || findProgram('chromium-headless-shell'),
  'firefox-esr': () => findProgram('firefox-esr', 'firefox'),
  'default-jre-headless': () => findProgram('java'),
  graphicsmagick: () => findProgram('gm'),
  'libh2-java': () => existsSync('/usr/share/java/h2.jar'),
  'mariadb-server': () => findProgram('mariadbd'),
  openssl: () => findProgram('openssl'),
  'redis-server': () => findProgram('redis-server'),
  'webkit2gtk-driver': () => findProgram('WebKitWebDriver'),
  xvfb: () => findProgram('Xvfb'),
}

const missingPrograms = (): string[] => Object.keys(PROGRAMS).filter((name) => !PROGRAMS[name]!())

const missing = missingPrograms()
if (missing.length > 0 && process.getuid?.() === 0) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  // Another test run may be installing them at the same time.
  const lock = join(tmpdir(), 'town-delivery.apt-lock')
  const apt = (...command: string[]): void =>
    void execFileSync('flock', [lock, 'apt-get', '-qq', ...command], { stdio: 'inherit', env })
  try {
    apt('update')
    apt('install', '-y', '--no-install-recommends', '-o', 'DPkg::Lock::Timeout=600', ...missing)
  } catch (error) {
    console.error(`Installing with apt-get failed: ${String(error)}`)
  }
}
const stillMissing = missingPrograms()
if (stillMissing.length > 0) {
  console.error(
    `The tests need these Debian packages or their programs: ${stillMissing.join(', ')}. The setting CHROMIUM names another Chromium.`,
  )
  process.exit(1)
}
