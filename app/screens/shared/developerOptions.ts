// Opens hidden options for testers, after seven taps and a password that only the cloud knows. No
// screen of ours counts taps yet. One that does calls this for each of them.

import { translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { Utente } from '../../data/accounts/utente'
import { showMessage, showToast } from './messages'

const TAPS = 7
/** From this tap on, the user reads how many are missing. */
const FIRST_HINT = 4
const BETA_TESTER = 'betatester'
const CONFIRM = 1

const MANCANO = { t: "Ti mancano solo @num click all'attivazione delle opzioni sviluppatore" }
const TITOLO = { t: 'Opzioni sviluppatore' }
const INSERIRE = { t: 'Inserire la password' }
const PASSWORD = { t: 'Password' }
const NON_CORRETTA = { t: 'Password non corretta' }
const ATTIVA_O_DISATTIVA = { t: "Attiva o disattiva l'opzione di betatester" }
const ATTIVA = { t: 'Attiva betatester' }
const DISATTIVA = { t: 'Disattiva betatester' }
const ANNULLA = { t: 'Annulla' }
const CONFERMA = { t: 'Conferma' }

/**
 * Must be called for each tap. At the end gives the chosen segment, which is "betatester" or empty. Nothing when there
 * was no choice.
 */
export async function popupDevOpt(
  session: Session,
  userSegment: string,
  bToast = false,
): Promise<string | undefined> {
  const { norbexParameters: parametri } = session
  if (!parametri) return undefined
  const taps = (parametri.CounterDevOpt ?? 0) + 1
  parametri.CounterDevOpt = taps % TAPS
  if (taps < TAPS) {
    if (bToast && taps >= FIRST_HINT) showToast(session, translatorOf(session)(MANCANO, { num: TAPS - taps }))
    return undefined
  }
  return (await knowsPassword(session)) ? chooseSegment(session, userSegment) : undefined
}

async function knowsPassword(session: Session): Promise<boolean> {
  const translate = translatorOf(session)
  const { button, pwd } = await session.popup({
    type: 'alert',
    style: 'devopt-popup',
    title: translate(TITOLO),
    message: translate(INSERIRE),
    inputs: [{ id: 'pwd', type: 'password', focus: true, placeholder: translate(PASSWORD) }],
    buttons: [translate(ANNULLA), translate(CONFERMA)],
  })
  if (button !== CONFIRM || typeof pwd !== 'string' || !pwd.trim()) return false
  if (await Utente.apreOpzioni(session, pwd)) return true
  await showMessage(session, NON_CORRETTA, TITOLO)
  return false
}

async function chooseSegment(session: Session, userSegment: string): Promise<string | undefined> {
  const translate = translatorOf(session)
  const isTester = userSegment === BETA_TESTER
  const { button, value } = await session.popup({
    type: 'alert',
    style: 'devopt-popup',
    title: translate(TITOLO),
    message: translate(ATTIVA_O_DISATTIVA),
    inputs: [
      { id: 't', type: 'radio', label: translate(ATTIVA), checked: isTester },
      { id: 'f', type: 'radio', label: translate(DISATTIVA), checked: !isTester },
    ],
    buttons: [translate(ANNULLA), translate(CONFERMA)],
  })
  if (button !== CONFIRM) return undefined
  return value === 't' ? BETA_TESTER : ''
}
