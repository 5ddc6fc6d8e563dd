// Messages, questions, and the cover that is shown while the user waits. Their title is the tenant's name.

import type { LoadingOptions, ToastOptions } from '../../../common/popups'
import { plainText } from '../../../common/texts'
import type { TranslatableText } from '../../../common/texts'
import { inBackground, InterruptedError, isTooMuch, NotSupportedError, translatorOf } from '../../../runtime'
import type { Session } from '../../../runtime'
import { vlMessage } from '../../valueLists/app'
import { TROPPI_TENTATIVI } from '../../library/esitoFx'

const ANNULLA = { t: 'Annulla' }
const OK = { t: 'Ok' }
/** What covers say. */
export const CARICAMENTO = { t: 'Caricamento dati...' }
export const ATTENDI = { t: 'Un momento...' }
export const SENZA_RETE = { t: 'Connessione non disponibile...' }
const NON_DISPONIBILE = { t: 'Funzione non disponibile' }
const ERRORE = { t: vlMessage.ErroreInatteso }
/** With these connections the app can't reach the cloud. */
const NO_NETWORK: ReadonlySet<string> = new Set(['none', 'unknown', 'cell', 'cell_2g'])
const COVER = 'app-cover'

/**
 * Resolves when the user has closed the message. `text` may contain markup, so texts that people have typed must be
 * escaped.
 */
export async function showMessage(
  session: Session,
  text: TranslatableText | string,
  title: TranslatableText | string = titleOf(session),
): Promise<void> {
  const message = textOf(session, text)
  session.dttobj.addMessage(message)
  await session.popup({
    type: 'alert',
    title: textOf(session, title),
    message,
    buttons: [textOf(session, OK)],
  })
}

/** For what this app or this device can't do. */
export function fxNonDisponibile(session: Session): Promise<void> {
  return showMessage(session, NON_DISPONIBILE)
}

/** What the user reads about an error. */
export function failureText(error: unknown): TranslatableText {
  if (error instanceof NotSupportedError) return NON_DISPONIBILE
  if (isTooMuch(error)) return { t: TROPPI_TENTATIVI }
  return error instanceof InterruptedError ? SENZA_RETE : ERRORE
}

/** Shows a short message that disappears by itself. */
export function showToast(
  session: Session,
  text: TranslatableText | string,
  options: ToastOptions = {},
): void {
  inBackground(session, () => session.popup({ type: 'toast', message: textOf(session, text), ...options }))
}

/** False when the user says no, and also when he closes the question. */
export async function showConfirmMessage(
  session: Session,
  text: TranslatableText | string,
  [no, yes]: readonly [no: TranslatableText | string, yes: TranslatableText | string] = [ANNULLA, OK],
  title: TranslatableText | string = titleOf(session),
): Promise<boolean> {
  const answer = await session.popup({
    type: 'alert',
    title: textOf(session, title),
    message: textOf(session, text),
    buttons: [textOf(session, no), textOf(session, yes)],
  })
  return answer === 1
}

export interface TypedAnswer {
  /** 0 for the first button, 1 for the second. Null when the question was closed without a button. */
  readonly button: number | null
  readonly result: string
}

/** A question with a field for a short text. */
export async function showInputMessage(
  session: Session,
  text: TranslatableText | string,
  [no, yes]: readonly [no: TranslatableText | string, yes: TranslatableText | string] = [ANNULLA, OK],
  title: TranslatableText | string = titleOf(session),
  placeholder = '',
): Promise<TypedAnswer> {
  const { button, result } = await session.popup({
    type: 'alert',
    title: textOf(session, title),
    message: textOf(session, text),
    inputs: [{ id: 'result', type: 'text', placeholder, focus: true }],
    buttons: [textOf(session, no), textOf(session, yes)],
  })
  return { button: button ?? null, result: plainText(result ?? '') }
}

/**
 * Covers the screen while the routine runs. The cover is removed in any case. One with an id of its own is independent of
 * others.
 */
export async function whileWaiting<T>(
  session: Session,
  text: TranslatableText | string,
  routine: () => Promise<T>,
  { id = COVER, ...options }: LoadingOptions = {},
): Promise<T> {
  cover(session, { id, ...options, message: textOf(session, text) })
  try {
    return await routine()
  } finally {
    cover(session, { id, dismiss: true })
  }
}

/** Like `whileWaiting`, but covers the screen only when the work takes longer than so many milliseconds. */
export async function whileLate<T>(
  session: Session,
  patience: number,
  text: TranslatableText | string,
  work: Promise<T>,
  options?: LoadingOptions,
): Promise<T> {
  const isLate = await Promise.race([work.then(() => false), session.sleep(patience).then(() => true)])
  return isLate ? whileWaiting(session, text, () => work, options) : work
}

export function hasNetwork({ device }: Session): boolean {
  return !NO_NETWORK.has(device.networkState ?? '')
}

/** Whether there is a network. If not, the user is told. */
export function retePresente(session: Session): boolean {
  const isThere = hasNetwork(session)
  if (!isThere) tellOffline(session)
  return isThere
}

/** Sessions whose users are just being told that there is no connection. */
const told = new WeakSet<Session>()

export function tellOffline(session: Session, options: ToastOptions = {}): void {
  if (told.has(session)) return
  told.add(session)
  inBackground(session, async () => {
    try {
      await session.popup({ type: 'toast', message: textOf(session, SENZA_RETE), ...options })
    } finally {
      told.delete(session)
    }
  })
}

/** Shows one of the app's own covers. The channel's covers are independent of them. */
function cover(session: Session, options: LoadingOptions): void {
  inBackground(session, () => session.popup({ type: 'loading', ...options }))
}

function titleOf({ norbexParameters }: Session): string {
  return norbexParameters?.Nome ?? ''
}

function textOf(session: Session, text: TranslatableText | string): string {
  return translatorOf(session)(typeof text === 'string' ? { t: text } : text)
}
