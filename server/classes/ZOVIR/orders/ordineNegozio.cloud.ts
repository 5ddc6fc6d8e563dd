// What the cloud does when a shop's part of an order is saved: each new state is noted, and the order follows.

import type { SavePhase } from '../../../runtime'
import { dbVyk } from '../../DBVyk/dbVyk'
import * as tables from '../../DBVyk/orderTables'
import { scriviColonne } from '../scriviColonne.cloud'
import { Ordine } from './ordine'
import { OrdineNegozio } from './ordineNegozio'
import { statoDelTotale } from './statoOrdine'
import { StoricoStatoOrdine } from './storicoStatoOrdine'

export async function seguiStato(parte: OrdineNegozio, phase: SavePhase): Promise<void> {
  if (phase === 'beforeSave') annotaStato(parte)
  // A new order has its state already.
  if (phase === 'afterSave' && !parte.inserted && !parte.deleted) await aggiornaTotale(parte)
}

/** One entry for each state that is stored. */
function annotaStato(parte: OrdineNegozio): void {
  const { Codice, Stato, inserted } = parte
  if (parte.deleted || (!inserted && parte.getOriginalValue('Stato') === Stato)) return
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
