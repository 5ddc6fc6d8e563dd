// A line in which people sign in. Whoever is new registers with a name of his choice.

import { box, plainButton, plainInput, toError } from '../../../runtime'
import type { ElementOf, Session } from '../../../runtime'
import { Person } from '../data/signIn'
import { remember } from '../identity'

export const signInLine = () =>
  box({
    className: 'line wrapped',
    children: {
      login: plainInput({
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
      register: plainButton({ text: 'Registrati' }),
    },
  })

interface Card {
  readonly signIn: ElementOf<typeof signInLine>
  readonly answer: { innerText?: string | null }
}

/** `onEnter`: runs when somebody has signed in. */
export function letSignIn(session: Session, { signIn, answer }: Card, onEnter?: () => unknown): void {
  const { login, password, enter, register } = signIn
  const ask = async (operation: 'signIn' | 'register', refusal: string): Promise<void> => {
    const name = String(login.value ?? '').trim()
    try {
      const key = await Person[operation](session, name, String(password.value ?? ''))
      answer.innerText = key ? 'Benvenuto! Ora puoi salvare.' : refusal
      if (!key) return
      remember(session, { login: name, key })
    } catch (error) {
      answer.innerText = toError(error).message
      return
    }
    await onEnter?.()
  }
  enter.onClick = () => ask('signIn', 'Il nome o la parola non vanno bene.')
  register.onClick = () => ask('register', 'Scegli un altro nome: questo è già di qualcuno.')
}
