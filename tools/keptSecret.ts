// Keeps what `npm start` draws once, beside the database. Stored data depends on it, so it never changes.

import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { link, readFile, rm, writeFile } from 'node:fs/promises'
import { generateUID36 } from '../common/ids'

/** Reads a secret from its file. The first start makes it. */
export async function keptSecret(path: string, draw: () => string): Promise<string> {
  if (!existsSync(path)) {
    const fresh = `${path}.${generateUID36()}`
    await writeFile(fresh, draw(), { mode: 0o600 })
    // The file appears with all its content, even if we are interrupted, and only once if somebody else starts, too.
    await link(fresh, path).catch(() => undefined)
    await rm(fresh)
  }
  return readFile(path, 'utf8')
}

export function drawKey(): string {
  return randomBytes(24).toString('base64url')
}
