// Lets programs sign in that ask for documents over the web API.

import type { Session } from '../../runtime'
import type { Admission, Login } from '../../runtime/cloud'
import { TROPPI_TENTATIVI } from '../library/limits.cloud'
import { vlRuolo } from '../valueLists/app'
import { Utente } from '../data/accounts/utente'
import { joinCloud, launcherOf } from './cloudChannel'

/** They have names and passwords of people, and the same rights as their phones. */
export async function admitProgram(session: Session, login: Login | undefined): Promise<Admission> {
  joinCloud(session, { launcher: launcherOf(session) })
  if (!login) return 'admitted'
  const { name, password } = login
  const { EsitoBool, Testo } = await Utente.accedi(session, name, password, vlRuolo.Esercente)
  if (EsitoBool) return 'admitted'
  return Testo === TROPPI_TENTATIVI ? 'later' : 'refused'
}
