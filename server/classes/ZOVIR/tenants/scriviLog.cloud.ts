// Writes the app's diary, which the people of a town read when something didn't arrive.

import type { Session } from '../../../runtime'
import { inBackground } from '../../../session/inBackground'
import { vlTipoLog } from '../../valueLists/app'
import { Log } from './log'

/** `tipo`: `vlTipoLog`. Never fails, and stays when the caller's transaction doesn't. */
export function scriviLog(
  session: Session,
  tipo: number,
  oggetto: string,
  descrizione: string,
): Promise<void> {
  return new Promise((resolve) => {
    inBackground(session, async () => {
      const failure = await scrivi(session, tipo, oggetto, descrizione)
      const again = failure && (await scrivi(session, vlTipoLog.ServerSession, 'ex scriviLog | ', failure))
      if (again) session.application.log('WARN', `The diary can't be written: ${again}`, 'diary')
      resolve()
    })
  })
}

/** What went wrong, if anything. */
async function scrivi(
  session: Session,
  Tipo: number,
  Oggetto: string,
  Descrizione: string,
): Promise<string | undefined> {
  try {
    const voce = new Log(session)
    voce.inserted = true
    Object.assign(voce, { DataCreazione: new Date(), Tipo, Oggetto, Descrizione })
    return (await voce.save()) ? undefined : JSON.stringify(voce.getDocErrors())
  } catch (error) {
    return JSON.stringify(String(error))
  }
}
