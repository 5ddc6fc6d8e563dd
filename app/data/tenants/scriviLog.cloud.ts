// Writes the app's diary. People in the town read it when an order or a message hasn't arrived.

import { generateUID36 } from '../../../common/ids'
import { cloudPart, inBackground, set, value } from '../../../runtime'
import type { Application, Session } from '../../../runtime'
import { dbVyk } from '../../tables/dbVyk'
import { LogTable } from '../../tables/tenantTables'
import { perNetwork } from '../../library/limits.cloud'
import { readText } from '../../library/sent'
import { vlTipoLog } from '../../valueLists/app'
import { Log } from './log'

/**
 * Pieces of text that the guests of one network may cause in an hour, and all who have signed in there. An order is some ten of
 * them. Otherwise strangers could fill the disk.
 */
const mayGuestsWrite = perNetwork('diary', 5000)
const mayUsersWrite = perNetwork('diary of users', 50_000)
const PIECE = 500
/** How the steps are named: "Carrello - onBack()", "incassa ordine #26000012". */
const STEP = /^[\p{L}\d #()._-]{1,60}$/u

/** `tipo`: one of `vlTipoLog`. This never fails. The entry stays even if the caller's transaction is undone. */
export function scriviLog(
  session: Session,
  tipo: number,
  oggetto: string,
  descrizione: string,
): Promise<void> {
  return new Promise((resolve) => {
    inBackground(session, async () => {
      const failure = await writeEntry(session, tipo, oggetto, descrizione)
      const again =
        failure && (await writeEntry(session, vlTipoLog.ServerSession, 'ex scriviLog | ', failure))
      if (again) session.application.log('WARN', `The diary can't be written: ${again}`, 'diary')
      resolve()
    })
  })
}

/** Notes what a user of the app has done, with his name. */
export function scriviLogApp(session: Session, oggetto: string, descrizione: string): Promise<void> {
  const { appAttiva, utente, visitor } = session
  // The description can hold an address or what somebody has typed, and a stranger may send anything as a step.
  if (STEP.test(oggetto)) session.dttobj.log(oggetto)
  const username = visitor.customer ? utente?.Username : 'guest'
  const subject = `${oggetto} | ${appAttiva?.Codice} - Username:${username}`
  return scriviLog(session, vlTipoLog.App, subject, descrizione)
}

/** Writes the entry. Gives the error, if there was one. */
async function writeEntry(
  session: Session,
  Tipo: number,
  Oggetto: string,
  Descrizione: string,
): Promise<string | undefined> {
  const voce = { Codice: generateUID36(), DataCreazione: new Date(), Tipo, Oggetto, Descrizione }
  const select = Object.entries(voce).map(([name, content]) => set(name, value(content)))
  try {
    const pieces = 1 + Math.floor(Descrizione.length / PIECE)
    const mayWrite = session.visitor.user ? mayUsersWrite : mayGuestsWrite
    if (session.servesPhone && !(await mayWrite(session, pieces))) {
      reportGap(session)
      return undefined
    }
    await dbVyk(session).write({ type: 'i', table: LogTable.name, select })
    return undefined
  } catch (error) {
    return JSON.stringify(String(error))
  }
}

const HOUR = 3_600_000
/** When the log last told of missing entries. */
const gapsReported = new WeakMap<Application, number>()

/** Tells the log once an hour, so that nobody takes the diary for complete. */
function reportGap({ application }: Session): void {
  const now = Date.now()
  if (now - (gapsReported.get(application) ?? 0) < HOUR) return
  gapsReported.set(application, now)
  application.log('WARN', 'The diary lacks entries: one network has caused too many in an hour', 'diary')
}

const LONGEST_SUBJECT = 200

export const log = cloudPart(Log, {
  call: {
    scriviLog: {
      by: 'everybody',
      run: (session, oggetto, descrizione) =>
        scriviLogApp(session, readText(oggetto).slice(0, LONGEST_SUBJECT), readText(descrizione)),
    },
  },
})
