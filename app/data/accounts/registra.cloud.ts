// Registers a customer. When no answer came, the phone may send the form again, and gets the first answer.

import { asRecord } from '../../../common/values'
import { translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { forNetwork, giveBack, mayUse } from '../../../runtime/cloud'
import { isCorrectPwd } from '../../library/checks'
import { refusal, TROPPI_TENTATIVI } from '../../library/esitoFx'
import { limited, oneByOne } from '../../library/limits.cloud'
import { readNewKey, readText } from '../../library/sent'
import { offeredLanguage } from '../../session/identity.cloud'
import { dbVyk } from '../../tables/dbVyk'
import { vlRuolo, vlTipoLogin } from '../../valueLists/app'
import { knowsPassword, signInFirst } from './accedi.cloud'
import { Cliente } from './cliente'
import { VERIFICARE } from './profile'
import { Utente } from './utente'
import type { LoginAnswer, RegistrationAnswer } from './utente'

/** The columns that a form may fill. The cloud sets all others. */
const TEXTS = [
  'Username',
  'Pwd',
  'Email',
  'Nome',
  'Cognome',
  'Telefono',
  'Genere',
  'IDLingua',
  'IndirizzoGeo',
  'Indirizzo',
  'Civico',
  'Citta',
  'Cap',
  'PV',
] as const
const NUMBERS = ['Latitudine', 'Longitudine'] as const

/** New customers from one network in an hour. On the evening of the launch a whole town may come through one phone company. */
const MOST_ACCOUNTS = 5000
/** Refused forms of one network in an hour whose errors are told. They tell who has an account, too. */
const MOST_REFUSALS = 200
const inTurn = oneByOne()

export async function registra(session: Session, sent: unknown): Promise<RegistrationAnswer> {
  const form = asRecord(sent)
  const code = readNewKey(form.Codice)
  const password = readText(form.Pwd)
  if (!session.appAttiva || !code) return { ...refusal(VERIFICARE.t), errori: {} }
  const first = await findFirst(session, code)
  if (first) return { ...(await signInAgain(session, first, password)), errori: {} }
  const rule = isCorrectPwd(password, undefined, translatorOf(session))
  if (!rule.EsitoBool) return { ...rule, errori: { Pwd: rule.Testo } }

  const cliente = new Cliente(session, { Codice: code })
  for (const name of TEXTS) cliente.assignValue(name, readText(form[name]) || null)
  for (const name of NUMBERS) if (typeof form[name] === 'number') cliente.assignValue(name, form[name])
  cliente.IDLingua = await offeredLanguage(session, cliente.IDLingua ?? undefined)
  cliente.IDApp = session.appAttiva.Codice
  cliente.TipoLogin = vlTipoLogin.Standard
  cliente.inserted = true
  const tooMany = { ...refusal(TROPPI_TENTATIVI), errori: {} }
  const limits = forNetwork(session, 'registra', MOST_ACCOUNTS)
  if (!(await mayUse(session, dbVyk(session), limits))) return tooMany
  if (!(await inTurn(session, () => cliente.save()))) {
    await giveBack(session, dbVyk(session), limits)
    const refusals = forNetwork(session, 'refused forms', MOST_REFUSALS)
    if (!(await mayUse(session, dbVyk(session), refusals))) return tooMany
    return { ...refusal(VERIFICARE.t), errori: errorsOf(cliente) }
  }
  const [user] = await Utente.loadCollection(session, { IDCodice: code })
  if (!user) throw new Error('The new login is not there')
  return { ...(await signInFirst(session, user)), errori: {} }
}

/** The login that an earlier copy of the form has made. */
async function findFirst(session: Session, IDCodice: string): Promise<Utente | undefined> {
  const IDApp = session.appAttiva?.Codice
  const [user] = await Utente.loadCollection(session, { IDCodice, IDApp, Ruolo: vlRuolo.Cliente })
  return user
}

/** This checks a password, so tries are limited. Only the phone that has registered knows the code of the form. */
function signInAgain(session: Session, user: Utente, password: string): Promise<LoginAnswer> {
  const attempt = async (): Promise<LoginAnswer> =>
    (await knowsPassword(session, user, password)) ? signInFirst(session, user) : refusal(VERIFICARE.t)
  return limited(session, user.Username ?? '', attempt, { isKnown: true })
}

function errorsOf({ columnsErrors }: Cliente): Record<string, string> {
  return Object.fromEntries(columnsErrors)
}
