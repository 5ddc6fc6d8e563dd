// Prepares an order: it reads the visitor's cart and choices and calculates the price. The checkout shows this
// calculation. The order is stored and paid with the same one.

import type { Session } from '../../../../runtime'
import type { Esito } from '../../../library/esitoFx'
import { toCents, toEuro } from '../../../library/money'
import { translatorOf } from '../../../library/translation'
import { VCoupon } from '../../promotions/coupon'
import { controllaCoupon } from '../../promotions/regoleCoupon'
import { Negozio } from '../../shops/negozio'
import type { NegozioTipoConsegna } from '../../shops/negozioTipoConsegna'
import { caricaTariffa } from '../../shops/tariffa.cloud'
import { distanza } from '../../shops/zone'
import type { Carrello } from '../cart/carrello'
import { righeDelCarrello } from '../cart/carrello.cloud'
import { calcolaImporti } from './importi'
import type { Importi } from './importi'
import { isPrenotabile } from '../cart/righeCarrello'
import { scelteDiPrenotazione } from './scelteOrdine'
import type { ScelteOrdine, TotaliOrdine } from './scelteOrdine'

export interface Preparazione {
  readonly righe: readonly Carrello[]
  readonly prenotazione: boolean
  /** The choices that are possible for this cart. */
  readonly scelte: ScelteOrdine
  /** The shop of the first line. */
  readonly negozio: Negozio | null
  /** The chosen kind of delivery, if the shop offers it. */
  readonly tipo: NegozioTipoConsegna | null
  /** A coupon that may be used. */
  readonly coupon: VCoupon | undefined
  readonly esitoCoupon: Esito
  readonly importi: Importi
}

export async function preparaOrdine(session: Session, sent: ScelteOrdine): Promise<Preparazione> {
  const righe = await righeDelCarrello(session)
  const prenotazione = righe.some(isPrenotabile)
  const scelte = prenotazione ? scelteDiPrenotazione(sent) : sent
  const IDNegozio = righe[0]?.IDNegozio ?? null
  const [negozio, tariffa, trovato] = await Promise.all([
    Negozio.loadByKey(session, { Codice: IDNegozio }),
    caricaTariffa(session, IDNegozio, scelte.IDNegozioTipoConsegna),
    cercaCoupon(session, IDNegozio, scelte.CodCoupon),
  ])
  const cents = righe.map(({ Totale }) => toCents(Totale))
  const metri = negozio && hasPosition(scelte) ? distanza(negozio, scelte) : Number.NaN
  const esitoCoupon = scelte.CodCoupon
    ? controllaCoupon(
        trovato,
        {
          codice: scelte.CodCoupon,
          utente: session.visitor.user,
          subTotale: cents.reduce((sum, totale) => sum + totale, 0),
        },
        translatorOf(session),
      )
    : { EsitoBool: false, Testo: '' }
  const coupon = esitoCoupon.EsitoBool ? trovato : undefined
  return {
    righe,
    prenotazione,
    scelte,
    negozio,
    tipo: tariffa?.tipo ?? null,
    coupon,
    esitoCoupon,
    importi: calcolaImporti({ righe: cents, coupon, tariffa, metri }),
  }
}

export async function calcolaTotali(session: Session, scelte: ScelteOrdine): Promise<TotaliOrdine> {
  return totaliDi(await preparaOrdine(session, scelte))
}

export function totaliDi({ importi, coupon, esitoCoupon }: Preparazione): TotaliOrdine {
  return {
    SubTotale: toEuro(importi.subTotale),
    ImportoCoupon: toEuro(importi.sconto),
    CostoConsegna: toEuro(importi.consegna),
    Totale: toEuro(importi.totale),
    IDCoupon: coupon?.Codice ?? '',
    CodCoupon: coupon?.CodeCoupon ?? '',
    DescCoupon: coupon?.Descrizione ?? '',
    esitoCoupon,
  }
}

function hasPosition({ Latitudine, Longitudine }: ScelteOrdine): boolean {
  return Latitudine !== null && Longitudine !== null
}

/** The coupon with this code. Nothing when there are several, because nobody could say which one is meant. */
async function cercaCoupon(
  session: Session,
  IDNegozio: string | null,
  code: string,
): Promise<VCoupon | undefined> {
  if (!IDNegozio || !code) return undefined
  const found = await VCoupon.loadCollection(session, { CodeCoupon: code.toUpperCase(), IDNegozio })
  return found.length === 1 ? [...found][0] : undefined
}
