// What the lists of shops have in common: somebody signs in for his town, and renames the shop that he has chosen.

import { box, claimIdentity, launcherOf, plainButton, plainInput } from '../../../runtime'
import type { ElementOf, Session } from '../../../runtime'
import { Bottega } from '../bottega'
import type { Insegna } from '../tascabili'

export const loginLine = () =>
  box({
    className: 'line',
    children: {
      code: plainInput({
        type: 'text',
        autocomplete: 'off',
        title: 'Nome utente',
        '&placeholder': { t: 'Nome utente' },
      }),
      password: plainInput({
        type: 'password',
        title: 'Parola segreta',
        '&placeholder': { t: 'Parola segreta' },
      }),
      enter: plainButton({ cmdKey: 'ENTER', text: 'Entra' }),
    },
  })

export const chosenShop = () =>
  box({
    className: 'line',
    children: {
      title: plainInput({ type: 'text', title: 'Nome del negozio scelto' }),
      save: plainButton({ className: 'main', text: 'Salva' }),
    },
  })

interface Answer {
  innerText?: string | null
}

interface LoginCard {
  readonly login: ElementOf<typeof loginLine>
  readonly answer: Answer
}

/** Gives what the next connection can present, unless the login is refused. */
export async function enter(
  session: Session,
  { login, answer }: LoginCard,
): Promise<{ username: string; loginKey: string } | undefined> {
  const [username = '', password = ''] = [login.code, login.password].map(({ value }) =>
    String(value ?? '').trim(),
  )
  const loginKey = await Bottega.entra(session, username, password)
  if (loginKey) claimIdentity(session, { launcher: launcherOf(session), username, loginKey })
  answer.innerText = loginKey ? 'Benvenuto! Ora puoi salvare.' : 'Il nome o la parola non vanno bene.'
  return loginKey ? { username, loginKey } : undefined
}

export async function saveShop(shop: Bottega | Insegna, answer: Answer): Promise<void> {
  answer.innerText = 'Un momento…'
  const isSaved = await shop.save()
  answer.innerText = isSaved ? `Salvato: ${shop.Nome}` : shop.getError('Nome') || shop.rowError || ''
}
