// The sample's shops on the cloud, and what phones may do with them.

import { becomeUser, loginKeyOf } from '../../app/session/identity.cloud'
import { comparePassword } from '../../app/data/accounts/password.cloud'
import { Utente } from '../../app/data/accounts/utente'
import { cloudPart, File } from '../../runtime'
import { Bottega } from './bottega'
import type { Insegna } from './tascabili'

const SIGN_LENGTH = 12

/** A town has no two shops of one name. */
export async function refuseNamesake(shop: Bottega | Insegna): Promise<void> {
  const { Nome, IDApp, Codice } = shop
  const namesakes = await Bottega.loadCollection(shop.app, { Nome, IDApp }, { useQBE: false })
  if ([...namesakes].some((other) => other.Codice !== Codice && other.Nome === Nome))
    shop.setError(`C’è già un negozio di nome ${Nome}`, 'Nome')
}

export const bottega = cloudPart(Bottega, {
  load: 'everybody',
  update: { rows: { IDApp: 'app' }, columns: 'all' },
  call: {
    entra: {
      by: 'everybody',
      async run(session, username, password) {
        const [user] = await Utente.loadCollection(session, { Username: String(username) })
        const { cipherKey } = session.application.cloudServices
        if (!user || !(await comparePassword(String(password), user.Pwd, cipherKey))) return null
        await becomeUser(session, user)
        return loginKeyOf(session, user)
      },
    },
    town: { by: 'everybody', run: ({ visitor }) => visitor.app ?? null },
    pesa: {
      by: 'everybody',
      run(_session, file) {
        if (!(file instanceof File)) throw new Error('No file')
        return file.length()
      },
    },
  },
  async onValidate(shop, reason) {
    if (reason !== 'save') return
    if (!shop.Nome?.trim()) {
      shop.setError('Un negozio ha bisogno di un nome', 'Nome')
      return
    }
    await refuseNamesake(shop)
  },
  /** The sign over the door. */
  onSave(shop, phase) {
    if (phase === 'beforeSave')
      shop.NomeBreve = (shop.Nome ?? '').toUpperCase().slice(0, SIGN_LENGTH).trimEnd()
  },
})
