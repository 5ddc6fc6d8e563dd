// Gives an order to its customer or its shop, with all texts in the reader's language.

import { sameKey } from '../../../common/ids'
import type { Session } from '../../../runtime'
import { vlTipoConsegna } from '../../valueLists/app'
import { VCoupon } from '../promotions/coupon'
import { VPremio } from '../promotions/premio'
import { describeBand, VFasceOrarie } from '../shops/fasciaOraria'
import { VModPagameto } from './checkout/modalitaPagamento'
import { reachesCustomer } from './notices/mailsOfDay.cloud'
import { Ordine } from './ordine'
import { translateLines } from './readersNames.cloud'

/** Null when the visitor has nothing to do with the order. A shop gets its own part with its lines. */
export async function openOrder(session: Session, Codice: string): Promise<Ordine | null> {
  const ordine = await Ordine.loadByKey(session, { Codice })
  if (!ordine) return null
  const [parti, righe] = await Promise.all([
    ordine.getColl('collOrdNegozio').load(),
    ordine.getColl('collDettaglio').load(),
  ])
  const { user, shop } = session.visitor
  const isCustomer = sameKey(ordine.IDUtente, user)
  if (!isCustomer) {
    for (const list of [parti, righe])
      for (const row of Array.from(list))
        if (!shop || !sameKey(row.getColumn('IDNegozio'), shop)) list.remove(row)
    if (parti.length === 0) return null
  }
  const [conMail] = await Promise.all([
    isCustomer && reachesCustomer(session, ordine),
    setDescDatiConsegna(ordine),
    translateLines(session, Array.from(righe)),
  ])
  ordine.assignValue('ConMail', conMail)
  return ordine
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
