// Gives an order to its customer or its shop, with all texts in the reader's language.

import { sameKey } from '../../../common/ids'
import type { Document, Session } from '../../../runtime'
import { vlTipoConsegna } from '../../valueLists/app'
import { ProdottoLingua } from '../catalogue/prodotto'
import { VCoupon } from '../promotions/coupon'
import { VPremio } from '../promotions/premio'
import { describeBand, VFasceOrarie } from '../shops/fasciaOraria'
import { VModPagameto } from './checkout/modalitaPagamento'
import { Ordine } from './ordine'

/** Null when the visitor has nothing to do with the order. A shop gets its own part with its lines. */
export async function openOrder(session: Session, Codice: string): Promise<Ordine | null> {
  const ordine = await Ordine.loadByKey(session, { Codice })
  if (!ordine) return null
  const [parti, righe] = await Promise.all([
    ordine.getColl('collOrdNegozio').load(),
    ordine.getColl('collDettaglio').load(),
  ])
  const { user, shop } = session.visitor
  if (!sameKey(ordine.IDUtente, user)) {
    for (const list of [parti, righe])
      for (const row of Array.from(list))
        if (!shop || !sameKey(row.getColumn('IDNegozio'), shop)) list.remove(row)
    if (parti.length === 0) return null
  }
  await Promise.all([setDescDatiConsegna(ordine), translateLines(session, Array.from(righe))])
  return ordine
}

/**
 * Lines keep the names that their customer has read. A kitchen must know what it is to cook, so it reads its own ones. A
 * product that has another name by now keeps that under which it was ordered.
 */
export async function translateLines(session: Session, righe: readonly Document[]): Promise<void> {
  const IDProdotto = righe.map((riga) => riga.getColumn('IDProdotto') as string)
  const texts = [...(await ProdottoLingua.loadCollection(session, { IDProdotto }))]
  for (const riga of righe) {
    const known = texts.filter((text) => sameKey(text.IDProdotto, riga.getColumn('IDProdotto')))
    const read = known.find(({ Nome }) => Nome === riga.getColumn('NomeProdotto'))
    const own = known.find(({ IDLingua }) => IDLingua === session.utente?.IDLinguaApp)
    if (!read || !own?.Nome) continue
    riga.assignValue('NomeProdotto', own.Nome)
    if (riga.getColumn('DescBreveProdotto') === read.DescrizioneSintetica)
      riga.assignValue('DescBreveProdotto', own.DescrizioneSintetica)
  }
}

/** What was read for the texts of an order. */
export interface DeliveryData {
  readonly fascia?: VFasceOrarie | null
  readonly metodo?: VModPagameto | null
}

/** Texts that are there already stay. A reservation has no delivery to describe. */
export async function setDescDatiConsegna(ordine: Ordine): Promise<DeliveryData> {
  const { app: session, IDCoupon, IDPremio } = ordine
  const [parte] = await ordine.getColl('collOrdNegozio').load()
  if (parte?.getColumn('Prenotazione') === true) return {}
  const [fascia, metodo, premio, coupon] = await Promise.all([
    ordine.DescFasciaOraria ? null : VFasceOrarie.loadByKey(session, { Codice: ordine.IDFasciaOraria }),
    ordine.DescMetodoPagamento
      ? null
      : VModPagameto.loadByKey(session, { Codice: ordine.IDMetdotoPagamento }),
    IDPremio && !ordine.DescPremio ? VPremio.loadByKey(session, { Codice: IDPremio }) : null,
    IDCoupon && !ordine.DescCoupon ? VCoupon.loadByKey(session, { Codice: IDCoupon }) : null,
  ])
  const texts = {
    DescFasciaOraria: fascia && describeBand(fascia),
    DescMetodoPagamento: metodo?.Descrizione,
    DescTipoConsegna: vlTipoConsegna.getText(ordine.TipoConsegna, session),
    DescPremio: premio?.Descrizione,
    DescCoupon: coupon?.Descrizione,
  }
  for (const [name, text] of Object.entries(texts)) if (text) ordine.assignValue(name, text)
  return { fascia, metodo }
}
