// Changes the state of a shop's part of an order. Each new state is noted in the history and changes the state of the
// order. When a reservation is answered, the customer is told.

import { sameKey } from '../../../common/ids'
import type { SavePhase, Session } from '../../../runtime'
import { inTurnOfVisitor, mayUse } from '../../../runtime/cloud'
import { dbVyk } from '../../tables/dbVyk'
import * as tables from '../../tables/orderTables'
import { announceOrder } from '../../session/orderNews.cloud'
import { vlStatoOrdine } from '../../valueLists/app'
import { writeColumns } from '../base/writeColumns.cloud'
import { announceAnswer } from './notices/reservationAnswer.cloud'
import { Ordine } from './ordine'
import { OrdineNegozio } from './ordineNegozio'
import { stateOfWhole, statesToChoose } from './orderState'
import { StoricoStatoOrdine } from './storicoStatoOrdine'

/** Answers to one reservation in an hour. The customer gets a mail and a push message about each. */
const MOST_ANSWERS = 10

/** A merchant changes the state. Repeating the change does nothing, and tells nobody again. */
export async function cambiaStato(
  session: Session,
  Codice: string,
  stato: string,
  /** The reason for refusing a reservation. */
  message: string,
  /** The state that the merchant has seen. Empty: any state will do. */
  seen: string,
): Promise<boolean> {
  const database = dbVyk(session)
  const change = async (): Promise<boolean> => {
    await database.lock(`parte ${Codice.toUpperCase()}`)
    const parte = await OrdineNegozio.loadByKey(session, { Codice })
    if (!parte || !sameKey(parte.IDNegozio, session.visitor.shop))
      throw new Error('The shop has no such order')
    if (!statesToChoose(parte.Prenotazione === true).includes(stato))
      throw new Error('The merchant can choose no such state')
    if (seen && parte.Stato !== seen && parte.Stato !== stato) return false
    parte.Stato = stato
    if (stato === vlStatoOrdine.PrenotazioneRifiutata) parte.MsgPrenotazioneRifiutata = message || null
    if (!parte.isModified(0)) return true
    const limits = [{ id: `answers to ${Codice}`, most: MOST_ANSWERS }]
    if (parte.Prenotazione && !(await mayUse(session, database, limits)))
      throw new Error('The shop has changed its answer too often')
    if (!(await parte.save())) throw new Error(parte.getDocErrors())
    return true
  }
  return inTurnOfVisitor(session, () => database.transaction(change))
}

export async function followState(parte: OrdineNegozio, phase: SavePhase): Promise<void> {
  const isNew = !parte.deleted && (parte.inserted || parte.getOriginalValue('Stato') !== parte.Stato)
  if (phase === 'beforeSave' && isNew) {
    noteState(parte)
    announceAnswer(parte)
  }
  if (phase !== 'afterSave' || parte.deleted || parte.parent?.deleted) return
  // A new order already has its state.
  if (parte.inserted) announceOrder(parte.app, { ordine: parte.IDOrdine, shop: parte.IDNegozio, isNew: true })
  else await updateWholeOrder(parte)
}

/** Adds one entry to the history for each stored state. */
function noteState(parte: OrdineNegozio): void {
  const { Codice, Stato } = parte
  const entry = new StoricoStatoOrdine(parte.app)
  entry.inserted = true
  entry.IDOrdineNegozio = Codice
  entry.Stato = Stato
  parte.getColl('collStatoOrdine').add(entry)
}

async function updateWholeOrder({ app: session, IDOrdine, IDNegozio, Stato }: OrdineNegozio): Promise<void> {
  // Two parts that change at the same time wouldn't see each other's new state.
  await dbVyk(session).lock(`ordine ${IDOrdine}`)
  const ordine = await Ordine.loadByKey(session, { Codice: IDOrdine })
  if (!ordine) throw new Error(`There is no order ${IDOrdine}`)
  announceOrder(session, { ordine: IDOrdine, shop: IDNegozio, user: ordine.IDUtente })
  const parts = await OrdineNegozio.loadCollection(session, { IDOrdine })
  const current = ordine.StatoAttuale ?? ''
  const stato = stateOfWhole(
    Stato ?? '',
    current,
    Array.from(parts, (parte) => parte.Stato ?? ''),
  )
  if (stato === current) return
  await writeColumns(session, tables.Ordine, IDOrdine, { StatoAttuale: stato })
}
