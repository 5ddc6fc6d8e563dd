// Gives somebody a new password and sends it to him by mail. Only the back office uses this.

import { getRandomPwd } from '../../library/codes'
import { sendNewPassword } from './accountMails.cloud'
import { storePassword } from './password.cloud'
import type { Utente } from './utente'

/** False when the mail can't be sent. The old password then stays, because nobody would know the new one. */
export async function resetPassword(user: Utente): Promise<boolean> {
  const { app: session, Pwd: old } = user
  const drawn = getRandomPwd()
  user.Pwd = await storePassword(drawn, session.application.cloudServices.cipherKey)
  if (!(await user.save())) return false
  if (await sendNewPassword(session, user, drawn)) return true
  user.Pwd = old
  if (!(await user.save())) throw new Error(user.getDocErrors())
  return false
}
