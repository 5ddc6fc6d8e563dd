// A shop's part of an order goes from state to state: each new one is noted, the order follows, and a customer hears the
// answer to a reservation.

import { sameKey } from '../../../../common/ids'
import type { SavePhase, Session } from '../../../runtime'
import { dbVyk } from '../../DBVyk/dbVyk'
import * as tables from '../../DBVyk/orderTables'
import { vlStatoOrdine } from '../../valueLists/app'
import { scriviColonne } from '../scriviColonne.cloud'
import { annunciaRisposta } from './avvisi/risposta.cloud'
import { Ordine } from './ordine'
import { OrdineNegozio } from './ordineNegozio'
import { isDiPrenotazione, statoDelTotale } from './statoOrdine'
import { StoricoStatoOrdine } from './storicoStatoOrdine'

/** By a merchant of the shop. The same change again changes nothing, and nobody hears of it twice. */
export async function cambiaStato(
  session: Session,
  Codice: string,
  stato: string,
  /** Why a reservation is refused. */
  messaggio: string,
  /** What the merchant has seen; empty for any state. */
  visto: string,
): Promise<boolean> {
  const database = dbVyk(session)
  return database.transaction(async () => {
    await database.lock(`parte ${Codice.toUpperCase()}`)
    const parte = await OrdineNegozio.loadByKey(session, { Codice })
    if (!parte || !sameKey(parte.IDNegozio, session.visitor.shop))
      throw new Error('The shop has no such order')
    const isKnown = vlStatoOrdine.decodeValue(stato) !== undefined
    if (!isKnown || (isDiPrenotazione(stato) && !parte.Prenotazione))
      throw new Error('The order can have no such state')
    if (visto && parte.Stato !== visto && parte.Stato !== stato) return false
    parte.Stato = stato
    if (stato === vlStatoOrdine.PrenotazioneRifiutata) parte.MsgPrenotazioneRifiutata = messaggio || null
    if (parte.isModified(0) && !(await parte.save())) throw new Error(parte.getDocErrors())
    return true
  })
}

export async function seguiStato(parte: OrdineNegozio, phase: SavePhase): Promise<void> {
  const isNew = !parte.deleted && (parte.inserted || parte.getOriginalValue('Stato') !== parte.Stato)
  if (phase === 'beforeSave' && isNew) {
    annotaStato(parte)
    annunciaRisposta(parte)
  }
  // A new order has its state already.
  if (phase === 'afterSave' && !parte.inserted && !parte.deleted) await aggiornaTotale(parte)
}

/** One entry for each state that is stored. */
function annotaStato(parte: OrdineNegozio): void {
  const { Codice, Stato } = parte
  const voce = new StoricoStatoOrdine(parte.app)
  voce.inserted = true
  voce.IDOrdineNegozio = Codice
  voce.Stato = Stato
  parte.getColl('collStatoOrdine').add(voce)
}

async function aggiornaTotale({ app: session, IDOrdine, Stato }: OrdineNegozio): Promise<void> {
  // Two parts that change at once would not see each other.
  await dbVyk(session).lock(`ordine ${IDOrdine}`)
  const ordine = await Ordine.loadByKey(session, { Codice: IDOrdine })
  if (!ordine) throw new Error(`There is no order ${IDOrdine}`)
  const parti = await OrdineNegozio.loadCollection(session, { IDOrdine })
  const attuale = ordine.StatoAttuale ?? ''
  const stato = statoDelTotale(
    Stato ?? '',
    attuale,
    Array.from(parti, (parte) => parte.Stato ?? ''),
  )
  if (stato === attuale) return
  await scriviColonne(session, tables.Ordine, IDOrdine, { StatoAttuale: stato })
}
