// What the app says over its screens: messages, questions and the cover of a wait. Titles are the tenant's name.

import type { LoadingOptions } from '../../../../common/popups'
import type { TranslatableText } from '../../../../common/texts'
import { inBackground } from '../../../runtime'
import type { Session } from '../../../runtime'
import { InterruptedError } from '../../../sync/syncCmd'
import { translatorOf } from '../../library/translation'

const ANNULLA = { t: 'Annulla' }
const OK = { t: 'Ok' }
export const SENZA_RETE = { t: 'Connessione non disponibile...' }
const ERRORE = { t: 'Si è verificato un errore inatteso' }
/** Without a network, or with one that carries no app. */
const NO_NETWORK: ReadonlySet<string> = new Set(['none', 'unknown', 'cell', 'cell_2g'])
const COVER = 'app-cover'

/** Resolves when the user has closed it. May hold markup: whatever people have typed must be escaped in it. */
export async function showMessage(
  session: Session,
  text: TranslatableText | string,
  title: TranslatableText | string = titleOf(session),
): Promise<void> {
  await session.popup({
    type: 'alert',
    title: textOf(session, title),
    message: textOf(session, text),
    buttons: [textOf(session, OK)],
  })
}

/** What the user reads of it. */
export function failureText(error: unknown): TranslatableText {
  return error instanceof InterruptedError ? SENZA_RETE : ERRORE
}

/** Goes by itself; nobody waits for it. */
export function showToast(session: Session, text: TranslatableText | string, style = ''): void {
  inBackground(session, () => session.popup({ type: 'toast', message: textOf(session, text), style }))
}

/** False also when the question is left without an answer. */
export async function showConfirmMessage(
  session: Session,
  text: TranslatableText | string,
  [no, yes]: readonly [no: TranslatableText | string, yes: TranslatableText | string] = [ANNULLA, OK],
): Promise<boolean> {
  const answer = await session.popup({
    type: 'alert',
    title: titleOf(session),
    message: textOf(session, text),
    buttons: [textOf(session, no), textOf(session, yes)],
  })
  return answer === 1
}

/** Covers the screen while the routine runs, and whatever comes of it uncovers it again. `id`: of a cover by itself. */
export async function whileWaiting<T>(
  session: Session,
  text: TranslatableText | string,
  routine: () => Promise<T>,
  id = COVER,
): Promise<T> {
  cover(session, { id, message: textOf(session, text) })
  try {
    return await routine()
  } finally {
    cover(session, { id, dismiss: true })
  }
}

/** False when there is no network, which the user then reads. */
export function retePresente(session: Session): boolean {
  const isThere = !NO_NETWORK.has(session.device.networkState ?? '')
  if (!isThere) showToast(session, SENZA_RETE)
  return isThere
}

/** One of the app's own: those of the channel come and go by themselves. */
function cover(session: Session, options: LoadingOptions): void {
  inBackground(session, () => session.popup({ type: 'loading', ...options }))
}

function titleOf({ norbexParameters }: Session): string {
  return norbexParameters?.Nome ?? ''
}

function textOf(session: Session, text: TranslatableText | string): string {
  return typeof text === 'string' ? text : translatorOf(session)(text)
}
