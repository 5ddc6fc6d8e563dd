// Finds programs of this machine. Only for Node.js.

import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const CHROMIUM = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

/**
 * The browser that CHROMIUM names, or else one on the PATH. The first choice draws no windows, and opens a page in a third of
 * the time.
 */
export function findChromium(): string | undefined {
  return process.env.CHROMIUM || findProgram('chromium-headless-shell', ...CHROMIUM)
}

/** One that also shows notifications. */
export function findWholeChromium(): string | undefined {
  return process.env.CHROMIUM || findProgram(...CHROMIUM)
}

/** The first of the programs that is on the PATH. */
export function findProgram(...names: string[]): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable)
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
