// What the profiles of all roles share. The login of a person lies in a record of its own; a profile shows its data, and a
// new one brings them along.

import { as, columnsIn, joinIfThere, source, tableOf } from '../../../runtime'
import type { Document, QueryObject, TableDefinition } from '../../../runtime'
import { Utente } from '../../DBVyk/accountTables'
import { checkRegularEmail } from '../../library/checks'
import { translatorOf } from '../../library/translation'
import { richiedi } from '../obbligatori'
import { select } from '../queries'

/** Never stored with the profile. */
export const LOGIN_FIELDS = {
  IDApp: { type: 'vc' },
  Username: { type: 'vc' },
  Email: { type: 'vc' },
  IDLingua: { type: 'vc' },
  TipoLogin: { type: 'i' },
  DataRegistrazione: { type: 'dt' },
  /** Typed for a new profile; no load fills it. */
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

const EMAIL_NON_CORRETTA = { t: 'Email non corretta' }

/** For whom somebody works: a shop or an agency, whose name the profile shows. */
interface Employer {
  readonly table: TableDefinition
  /** Column of the profile. */
  readonly by: string
  readonly as: string
}

/** Profiles with the data of their logins, which so come as loaded and are no changes. */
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

/** What can be told of a profile without looking at others. Address and user name are kept in one form. */
export function checkProfile(profile: Profile, required: readonly string[]): void {
  const translate = translatorOf(profile.app)
  profile.Email = normalized(profile.Email)
  profile.Username = normalized(profile.Username)
  richiedi(profile, ['Email', 'Username', ...required])
  if (profile.Email && !checkRegularEmail(profile.Email))
    profile.setError(translate(EMAIL_NON_CORRETTA), 'Email')
}

export function normalized(text: string | null): string | null {
  return text?.trim().toLowerCase() ?? null
}
