// Stores and compares passwords. All stored logins have this form, and only this file knows it. `key`: the cloud's
// setting CIPHER_KEY.

import { stringToBuffer } from '../../../common/buffers'
import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import { encrypt } from '../../../runtime'

/** The cipher of a longer password wouldn't fit into the column. */
const MOST_BYTES = 63
export const PASSWORD_TROPPO_LUNGA = { t: 'La password può avere al massimo 63 caratteri' }

/** Blanks at the ends of a password are ignored, here and when it is compared. */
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

interface StoredPassword {
  readonly Pwd?: unknown
  readonly CambiPwd?: unknown
}

/** Differs after each change of the password, also when somebody returns to an old one. */
export function passwordState({ Pwd, CambiPwd }: StoredPassword): string {
  return [Pwd, CambiPwd]
    .filter((part) => !isNull(part))
    .map(plainText)
    .join(' ')
}

export function isStorable(password: string): boolean {
  const { length } = stringToBuffer(password.trim())
  return length > 0 && length <= MOST_BYTES
}
