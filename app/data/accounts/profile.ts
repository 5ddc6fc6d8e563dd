// What the profiles of all roles have in common. A person's login is a record of its own. The profile shows its data,
// and a new profile brings the data for it.

import { as, columnsIn, joinIfThere, source, tableOf, translatorOf } from '../../../runtime'
import type { Document, QueryObject, TableDefinition } from '../../../runtime'
import { Utente } from '../../tables/accountTables'
import { checkRegularEmail } from '../../library/checks'
import { longTexts, TESTO_LUNGO } from '../base/lengths'
import { requireColumns } from '../base/required'
import { select } from '../base/queries'

/** These are never stored in the profile. */
export const LOGIN_FIELDS = {
  IDApp: { type: 'vc' },
  Username: { type: 'vc', length: 100 },
  Email: { type: 'vc' },
  IDLingua: { type: 'vc' },
  TipoLogin: { type: 'i' },
  DataRegistrazione: { type: 'dt' },
  /** Only filled in for a new profile. No load ever gives it. */
  Pwd: { type: 'vc' },
} as const

export interface LoginData {
  Codice: string | null
  IDApp: string | null
  Username: string | null
  Email: string | null
  IDLingua: string | null
  TipoLogin: number | null
  Pwd: string | null
}

export type Profile = Document & LoginData

export const VERIFICARE = {
  t: 'Verificare i dati inseriti.<br>I campi contrassegnati da (*) sono obbligatori.',
}
/** Greet new customers. */
export const REGISTRATO = { t: 'Registrazione effettuata con successo!' }
export const REGISTRATO_CON_MAIL = {
  t: 'Registrazione effettuata con successo!<br>Riceverai una mail di benvenuto con le tue credenziali.',
}
export const EMAIL_IN_USO = {
  t: 'Esiste già un utente registrato con questa email! Se non ricordi la password, torna sulla schermata di login e usa il bottone in fondo alla pagina!',
}
const EMAIL_NON_CORRETTA = { t: 'Email non corretta' }
const NOME_CON_INDIRIZZO = { t: 'Il nome utente non può contenere un indirizzo web' }

/** The shop or agency for which somebody works. The profile shows its name. */
interface Employer {
  readonly table: TableDefinition
  /** The column of the profile with the key of the employer. */
  readonly by: string
  readonly as: string
}

/** Profiles with the data of their logins. The query reads both together, so that the data doesn't count as changed. */
export function withLogin(profile: TableDefinition, employer?: Employer): QueryObject {
  const person = source(profile, 'P')
  const login = source(Utente, 'U')
  const { IDApp, Username, Email, IDLingua, TipoLogin, DataRegistrazione } = login
  const query = {
    select: [...columnsIn(person), IDApp, Username, Email, IDLingua, TipoLogin, DataRegistrazione],
    from: [tableOf(person), joinIfThere(login, login.IDCodice, person.Codice!)],
  }
  if (employer) {
    const employing = source(employer.table, 'E')
    query.select.push(as(employing.Nome!, employer.as))
    query.from.push(joinIfThere(employing, employing.Codice!, person[employer.by]!))
  }
  return select(query)
}

/**
 * Checks what can be checked without looking at other profiles. Mail address and user name get the form in which they
 * are stored.
 */
export function checkProfile(profile: Profile, required: readonly string[]): void {
  const translate = translatorOf(profile.app)
  profile.Email = normalized(profile.Email)
  profile.Username = normalized(profile.Username)
  requireColumns(profile, ['Email', 'Username', ...required])
  if (profile.Email && !checkRegularEmail(profile.Email))
    profile.setError(translate(EMAIL_NON_CORRETTA), 'Email')
  if (profile.inserted && leadsToSite(profile.Username ?? ''))
    profile.setError(translate(NOME_CON_INDIRIZZO), 'Username')
  for (const [column, n] of longTexts(profile)) profile.setError(translate(TESTO_LUNGO, { n }), column)
}

export function normalized(text: string | null): string | null {
  return text?.trim().toLowerCase() ?? null
}

/**
 * The name stands in mails that leave in the town's name, to whatever address was typed. A sentence that leads to a site
 * has no place there. A mail address and "mario.rossi" are names.
 */
function leadsToSite(name: string): boolean {
  const isSentence = /[\s/]/.test(name)
  return /:\/\/|\bwww\.|[\r\n]/.test(name) || (isSentence && /[a-z\d-]{2,}\.[a-z]{2,}/.test(name))
}
