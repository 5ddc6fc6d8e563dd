// Lets programs sign in that ask for documents over the web API. They have the names and passwords of people, and the same
// rights as their phones.

import { hashPassword, joinCloud, launcherOf } from '../../runtime'
import type { Application, Session } from '../../runtime'
import type { Admission, Login } from '../../runtime/cloud'
import { vlRuolo } from '../valueLists/app'
import { Utente } from '../data/accounts/utente'
import type { LoginAnswer } from '../data/accounts/utente'
import { TROPPI_TENTATIVI } from '../library/esitoFx'

/** Logins that are kept. Programs bring name and password with every request, and often send several at once. */
const MOST_KEPT = 1000
/** Each hour programs sign in anew, because a temporary password ends with an hour. */
const HOUR = 3_600_000

/** The answers to the tries to sign in, running or successful, by a hash of name and password. */
const answers = new WeakMap<Application, Map<string, Promise<LoginAnswer>>>()

export async function admitProgram(session: Session, login: Login | undefined): Promise<Admission> {
  const { application, device } = session
  const launcher = launcherOf(session)
  if (!login) {
    joinCloud(session, { launcher })
    return 'admitted'
  }
  const kept = answers.get(application) ?? new Map<string, Promise<LoginAnswer>>()
  answers.set(application, kept)
  const { name, password } = login
  const key = await hashPassword(
    JSON.stringify([name, password, device.ipAddress, Math.floor(Date.now() / HOUR)]),
    application.cloudServices.cipherKey,
  )
  const earlier = await kept.get(key)
  if (earlier && !earlier.login) return outcomeOf(earlier)
  joinCloud(session, { launcher, ...earlier?.login })
  if (earlier && (await isKnown(session))) return 'admitted'
  // Nobody has signed in so before, or the password has been changed since.
  const trying = Utente.accedi(session, name, password, vlRuolo.Esercente)
  kept.set(key, trying)
  if (kept.size > MOST_KEPT) kept.delete(kept.keys().next().value!)
  const answer = await trying.catch((error: unknown) => {
    kept.delete(key)
    throw error
  })
  if (!answer.login) kept.delete(key)
  return outcomeOf(answer)
}

/** Whether the login key still holds. The session that serves this one runs in the same process. */
async function isKnown({ application, sync }: Session): Promise<boolean> {
  await sync?.connect()
  return application.sessionMap.get(sync?.sessid ?? '')?.visitor.user !== undefined
}

function outcomeOf({ EsitoBool, Testo }: LoginAnswer): Admission {
  if (EsitoBool) return 'admitted'
  return Testo === TROPPI_TENTATIVI ? 'later' : 'refused'
}
