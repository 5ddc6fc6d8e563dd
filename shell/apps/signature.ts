// Makes sure that the record of an app comes from somebody whose apps this launcher installs.

import { base64ToBuffer, stringToBuffer } from '../../common/buffers'
import { signedText } from '../../common/launcher'
import type { AppConfig } from '../../common/launcher'

const KEY = { name: 'ECDSA', namedCurve: 'P-256' }
const SIGNATURE = { name: 'ECDSA', hash: 'SHA-256' }

/** `publishers`: their public keys, as the launcher's configuration has them. */
export async function isSigned(record: AppConfig, publishers: readonly string[]): Promise<boolean> {
  if (typeof record.signature !== 'string') return false
  const signature = decoded(record.signature)
  if (!signature) return false
  const text = stringToBuffer(signedText(record))
  for (const publisher of publishers) {
    const key = await crypto.subtle.importKey('spki', base64ToBuffer(publisher), KEY, false, ['verify'])
    if (await crypto.subtle.verify(SIGNATURE, key, signature, text)) return true
  }
  return false
}

/** Undefined for a text that isn't base64. */
function decoded(text: string): Uint8Array<ArrayBuffer> | undefined {
  try {
    return base64ToBuffer(text)
  } catch {
    return undefined
  }
}
