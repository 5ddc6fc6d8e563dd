// Stores and deletes a profile and its login together. Neither is ever stored without the other.

import { sameKey } from '../../../common/ids'
import { translatorOf } from '../../../runtime'
import type { CloudHooks, SavePhase, ValidationReason } from '../../../runtime'
import { dbVyk } from '../../tables/dbVyk'
import { getRandomPwd } from '../../library/codes'
import { vlRuolo, vlTipoLogin } from '../../valueLists/app'
import { offeredLanguage } from '../../session/identity.cloud'
import { isStorable, PASSWORD_TROPPO_LUNGA, storePassword } from './password.cloud'
import { EMAIL_IN_USO, normalized } from './profile'
import type { LoginData, Profile } from './profile'
import { Utente } from './utente'
import { promiseWelcome } from './welcome.cloud'

/** Registrations take turns under this lock. Otherwise two people could get the same name. */
const LOCK = 'logins'

const USERNAME_IN_USO = { t: 'Username già in uso' }
const EMAIL_DEL_PERSONALE = {
  t: 'Esiste già un utente registrato con questa email! Se non ricordi la password richiedila al nostro staff!',
}

/** The hooks for the profiles of a role. */
export function withLoginOf(ruolo: number): CloudHooks<Profile> {
  return {
    async onValidate(profile: Profile, reason: ValidationReason) {
      if (reason !== 'save' || profile.deleted) return
      if (profile.Pwd && !isStorable(profile.Pwd))
        profile.setError(translatorOf(profile.app)(PASSWORD_TROPPO_LUNGA), 'Pwd')
      for (const [name, text] of await takenNames(profile, ruolo)) profile.setError(text, name)
    },
    async onSave(profile: Profile, phase: SavePhase) {
      if (phase === 'beforeSave' && !profile.deleted && NAMES.some((name) => isNew(profile, name))) {
        for (const name of NAMES) profile[name] = normalized(profile[name])
        await mustBeFree(profile, ruolo)
      }
      if (phase !== 'afterSave') return
      if (profile.deleted) await deleteLogin(profile)
      else if (profile.inserted) await createLogin(profile, ruolo)
      else await updateLogin(profile)
    },
  }
}

/** Nobody else may have these. */
const NAMES = ['Username', 'Email'] as const

function isNew(profile: Profile, name: keyof LoginData): boolean {
  return profile.inserted || profile.originalValues?.has(name) === true
}

/** The form of a sub-agent has no app. */
function townOf({ app, IDApp }: Profile, ruolo: number): string | null {
  return ruolo === vlRuolo.SubAgente ? (app.appAttiva?.Codice ?? null) : IDApp
}

/**
 * The user names and mail addresses that others already have. Names of customers only count within a town, and those of
 * staff everywhere.
 */
async function takenNames(profile: Profile, ruolo: number): Promise<[name: string, text: string][]> {
  const translate = translatorOf(profile.app)
  const isCustomer = ruolo === vlRuolo.Cliente
  const { Username, Email } = profile
  const IDApp = townOf(profile, ruolo)
  const isTaken = async (name: (typeof NAMES)[number], sought: object): Promise<boolean> => {
    if (!isNew(profile, name)) return false
    const users = await Utente.loadCollection(profile.app, { ...sought })
    return [...users].some(({ IDCodice }) => !sameKey(IDCodice, profile.Codice))
  }
  const taken: [string, string][] = []
  if (Email && (await isTaken('Email', { IDApp, Email })))
    taken.push(['Email', translate(isCustomer ? EMAIL_IN_USO : EMAIL_DEL_PERSONALE)])
  if (Username && (await isTaken('Username', isCustomer ? { IDApp, Username } : { Username })))
    taken.push(['Username', translate(USERNAME_IN_USO)])
  return taken
}

/** Checks again under the lock, where nobody else can register. */
async function mustBeFree(profile: Profile, ruolo: number): Promise<void> {
  await dbVyk(profile.app).lock(LOCK)
  const taken = await takenNames(profile, ruolo)
  for (const [name, text] of taken) profile.setError(text, name)
  if (taken.length > 0) throw new Error(taken.map(([, text]) => text).join('\n'))
}

async function createLogin(profile: Profile, ruolo: number): Promise<void> {
  const { app: session, Codice, Username, Email, IDLingua, TipoLogin } = profile
  const known = await Utente.loadCollection(session, { IDCodice: Codice })
  // The phone makes the profile's key, and could name somebody else's profile.
  if ([...known].some((user) => user.Ruolo !== ruolo))
    throw new Error('The code of the profile is that of another person')
  await deleteLogin(profile)
  const isDrawn = !profile.Pwd
  const password = profile.Pwd || getRandomPwd()
  const user = new Utente(session, {
    IDCodice: Codice,
    IDApp: townOf(profile, ruolo),
    IDLingua,
    Username,
    Email,
    Ruolo: ruolo,
    TipoLogin: TipoLogin || vlTipoLogin.Standard,
    Pwd: await storePassword(password, session.application.cloudServices.cipherKey),
  })
  user.inserted = true
  if (!(await user.save())) throw new Error(`The login was not stored: ${user.getDocErrors()}`)
  // Only the mail may still contain the password.
  profile.assignValue('Pwd', null)
  dbVyk(session).afterCommit(() => promiseWelcome(session, user.Codice!, isDrawn ? password : undefined))
}

/** The devices of the login are deleted, too. */
async function deleteLogin({ app, Codice }: Profile): Promise<void> {
  for (const user of await Utente.loadCollection(app, { IDCodice: Codice })) {
    user.deleted = true
    if (!(await user.save())) throw new Error(user.getDocErrors())
  }
}

/** Profiles show these and let people change them, but they are stored in the login. */
async function updateLogin(profile: Profile): Promise<void> {
  const { app: session, Codice, IDLingua } = profile
  const changed: ((typeof NAMES)[number] | 'IDLingua')[] = NAMES.filter(
    (name) => profile[name] && isNew(profile, name),
  )
  const hasLanguage = IDLingua && isNew(profile, 'IDLingua')
  if (hasLanguage && (await offeredLanguage(session, IDLingua)) === IDLingua) changed.push('IDLingua')
  if (changed.length === 0) return
  for (const user of await Utente.loadCollection(session, { IDCodice: Codice })) {
    for (const name of changed) user[name] = profile[name]
    if (!(await user.save())) throw new Error(user.getDocErrors())
  }
}
