// How passwords are kept. Nothing else knows the form, which is that of all logins stored so far. `key`: the setting
// CIPHER_KEY of the cloud.

import { stringToBuffer } from '../../../../common/buffers'
import { encrypt } from '../../../fs/crypt'

/** A longer one wouldn't fit its column. */
const MOST_BYTES = 63

/** Blanks around a password don't count, here and when it is compared. */
export function storePassword(password: string, key: string): Promise<string> {
  if (!isStorable(password)) throw new Error('The password is empty or too long')
  return encrypt(password.trim(), key)
}

export async function comparePassword(
  password: string,
  stored: string | null | undefined,
  key: string,
): Promise<boolean> {
  return isStorable(password) && (await storePassword(password, key)) === stored
}

export function isStorable(password: string): boolean {
  const { length } = stringToBuffer(password.trim())
  return length > 0 && length <= MOST_BYTES
}
