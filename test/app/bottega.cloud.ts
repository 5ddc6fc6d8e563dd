// The sample's shops on the cloud, and what phones may do with them.

import { becomeUser, loginKeyOf } from '../../app/session/identity.cloud'
import { comparePassword } from '../../app/data/accounts/password.cloud'
import { Utente } from '../../app/data/accounts/utente'
import { cloudPart, File } from '../../runtime'
import { Bottega } from './bottega'

const SIGN_LENGTH = 12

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
    const { Nome, IDApp, Codice } = shop
    if (!Nome?.trim()) {
      shop.setError('Un negozio ha bisogno di un nome', 'Nome')
      return
    }
    const namesakes = await Bottega.loadCollection(shop.app, { Nome, IDApp }, { useQBE: false })
    if ([...namesakes].some((other) => other.Codice !== Codice && other.Nome === Nome))
      shop.setError(`C’è già un negozio di nome ${Nome}`, 'Nome')
  },
  /** The sign over the door. */
  onSave(shop, phase) {
    if (phase === 'beforeSave')
      shop.NomeBreve = (shop.Nome ?? '').toUpperCase().slice(0, SIGN_LENGTH).trimEnd()
  },
})
