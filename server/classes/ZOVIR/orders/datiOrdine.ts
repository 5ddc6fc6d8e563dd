// The checkout of a cart: what the customer chooses, and what the cloud answers about the money. It is never stored.

import { defineSchema, documentClass } from '../../../runtime'
import { inTown } from '../../library/dates'
import type { Esito } from '../../library/esitoFx'
import { Ordine } from './ordine'
import { leggiScelte } from './scelteOrdine'
import type { ScelteOrdine } from './scelteOrdine'

/** Those whose answer hasn't come, the last one of each checkout: an older one writes nothing. */
const running = new WeakMap<DatiOrdine, symbol>()

export class DatiOrdine extends documentClass(
  defineSchema({
    name: 'ZOVIR.DatiOrdine',
    memory: {
      /** The shop of the cart. */
      DoNegozio: {},
      DataConsegna: { type: 'dt' },
      IndirizzoGeo: { type: 'vc' },
      Latitudine: { type: 'f' },
      Longitudine: { type: 'f' },
      Indirizzo: { type: 'vc' },
      Civico: { type: 'vc' },
      Cap: { type: 'vc' },
      Citta: { type: 'vc' },
      PV: { type: 'vc' },
      IDNegozioTipoConsegna: { type: 'vc' },
      DescNegozioTipoConsegna: { type: 'vc' },
      /** `vlTipoConsegna` */
      TipoConsegna: { type: 'i' },
      IDFasciaOraria: { type: 'vc' },
      DescFasciaOraria: { type: 'vc' },
      Carta: { type: 'b' },
      DescMetodoPagamento: { type: 'vc' },
      IDMetodoPagamento: { type: 'vc' },
      Regalo: { type: 'b' },
      NomeRegalo: { type: 'vc' },
      CognomeRegalo: { type: 'vc' },
      Telefono: { type: 'vc' },
      MessaggioRegalo: { type: 'vc' },
      /** For the couriers. */
      NotaOrdine: { type: 'vc' },
      NotaAltriProdotti: { type: 'vc' },
      SubTotale: { type: 'f' },
      ImportoCoupon: { type: 'f' },
      CostoConsegna: { type: 'f' },
      Totale: { type: 'f' },
      /** Key of the order while it is being sent. */
      CodiceOrdine: { type: 'vc' },
      /** Of the order that came of it. */
      NumeroOrdine: { type: 'vc' },
      IDPremio: { type: 'vc' },
      DescPremio: { type: 'vc' },
      /** Of a coupon that counts. */
      IDCoupon: { type: 'vc' },
      /** As typed. */
      CodCoupon: { type: 'vc' },
      /** The code that counts, whatever is being typed. */
      CodApplicato: { type: 'vc' },
      DescCoupon: { type: 'vc' },
      Fattura: { type: 'b' },
      RagSoc: { type: 'vc' },
      PIva: { type: 'vc' },
      CodSDI: { type: 'vc' },
      Pec: { type: 'vc' },
      IndirizzoFatt: { type: 'vc' },
      CittaFatt: { type: 'vc' },
      CapFatt: { type: 'vc' },
      PvFatt: { type: 'vc' },
    },
  }),
) {
  /** As they travel to the cloud. A coupon that is only typed isn't chosen yet. */
  get scelte(): ScelteOrdine {
    const values = this.schema.properties.map(({ name }) => [name, this.getColumn(name)])
    const Giorno = this.DataConsegna ? inTown(this.DataConsegna).format('YYYY-MM-DD') : ''
    return leggiScelte({ ...Object.fromEntries(values), Giorno, CodCoupon: this.CodApplicato })
  }

  /** Has the cloud add up the cart anew, and try its coupon again. */
  setTotale(): Promise<Esito | undefined> {
    return this.calcola(this.scelte)
  }

  /** Tries the coupon that was typed. Without one nothing happens. */
  async applicaCoupon(): Promise<Esito | undefined> {
    const CodCoupon = this.CodCoupon?.trim().toUpperCase() ?? ''
    this.CodCoupon = CodCoupon || null
    return CodCoupon ? this.calcola({ ...this.scelte, CodCoupon }) : undefined
  }

  /** The next calculation goes without one. */
  togliCoupon(): void {
    Object.assign(this, { IDCoupon: null, CodCoupon: null, CodApplicato: null, ImportoCoupon: 0 })
  }

  resetFileds(): void {
    this.clear()
  }

  /** Nothing when a later call has begun meanwhile. */
  private async calcola(scelte: ScelteOrdine): Promise<Esito | undefined> {
    const run = Symbol('run')
    running.set(this, run)
    const { esitoCoupon, ...totali } = await Ordine.calcolaTotali(this.app, scelte)
    if (running.get(this) !== run) return undefined
    running.delete(this)
    // What is being typed stays.
    const { CodCoupon } = (this.CodCoupon ?? '') === scelte.CodCoupon ? totali : this
    Object.assign(this, totali, { CodCoupon, CodApplicato: totali.CodCoupon })
    return esitoCoupon
  }
}
