// What few people open is built when somebody first asks for it. He waits for that, as does whoever asks meanwhile. He begins
// with a page or a library. Whoever asks for a chunk that isn't there has a page from before the last start.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Address } from '../../host/addresses'
import { LIBRARIES } from './libraries'

const PARTS = {
  libraries: new RegExp(`^/${LIBRARIES}/`),
  others: /^\/(client\/(index|offlineLocal|updating)|server|shell)\b/,
}
type LaterPart = keyof typeof PARTS

/** Leaves each answer to the addresses that follow. */
export function laterParts(publicFolder: string, build: (part: LaterPart) => Promise<void>): Address {
  const built = new Map<LaterPart, Promise<void>>()
  return {
    path: '/*',
    async answer({ pathname }) {
      const part = (Object.keys(PARTS) as LaterPart[]).find((name) => PARTS[name].test(pathname))
      if (!part || existsSync(join(publicFolder, pathname.replace(/\/$/, '/index.html')))) return false
      // After a failure, the next one who asks has it tried again.
      const tried = (error: unknown): never => {
        built.delete(part)
        throw error
      }
      if (!built.has(part)) built.set(part, build(part).catch(tried))
      await built.get(part)
      return false
    },
  }
}
