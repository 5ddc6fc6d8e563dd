// The checkout of a cart: the customer's choices, and the amounts that the cloud answers. It is never stored.

import { defineSchema, documentClass } from '../../../../runtime'
import { formatData, ISO_DAY } from '../../../library/dates'
import type { Esito } from '../../../library/esitoFx'
import { Ordine } from '../ordine'
import { readOrderChoices } from './orderRequest'
import type { OrderChoices, Scelta } from './orderRequest'

/** What goes with a choice. */
const PARTS = {
  IDNegozioTipoConsegna: ['TipoConsegna', 'DescNegozioTipoConsegna'],
  IDFasciaOraria: ['DescFasciaOraria'],
  IDMetodoPagamento: ['DescMetodoPagamento', 'Carta'],
} satisfies Record<Scelta, string[]>

/** For each checkout, its last unanswered calculation. Answers to earlier ones are ignored. */
const running = new WeakMap<DatiOrdine, symbol>()

export class DatiOrdine extends documentClass(
  defineSchema({
    name: 'ZOVIR.DatiOrdine',
    memory: {
      /** The shop whose products are in the cart. */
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
      /** The language of these descriptions. */
      Lingua: { type: 'vc' },
      IDMetodoPagamento: { type: 'vc' },
      Regalo: { type: 'b' },
      NomeRegalo: { type: 'vc' },
      CognomeRegalo: { type: 'vc' },
      Telefono: { type: 'vc' },
      MessaggioRegalo: { type: 'vc' },
      /** A note for the courier. */
      NotaOrdine: { type: 'vc' },
      NotaAltriProdotti: { type: 'vc' },
      SubTotale: { type: 'f' },
      ImportoCoupon: { type: 'f' },
      CostoConsegna: { type: 'f' },
      Totale: { type: 'f' },
      /** The total for which the customer has confirmed the order. */
      TotaleConfermato: { type: 'f' },
      /** The order's key, while the order is being sent. */
      CodiceOrdine: { type: 'vc' },
      /** A line of the cart for which the key was made. */
      RigaOrdine: { type: 'vc' },
      /** The number of the order that was placed. */
      NumeroOrdine: { type: 'vc' },
      IDPremio: { type: 'vc' },
      DescPremio: { type: 'vc' },
      /** The coupon that is used. */
      IDCoupon: { type: 'vc' },
      /** The code as the customer has typed it. */
      CodCoupon: { type: 'vc' },
      /** The code of the coupon that is used, whatever the customer is typing. */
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
  /** The choices in the form in which they are sent. A code that was typed but not confirmed isn't among them. */
  get scelte(): OrderChoices {
    const values = this.schema.properties.map(({ name }) => [name, this.getColumn(name)])
    const Giorno = this.DataConsegna ? formatData(this.DataConsegna, ISO_DAY) : ''
    return readOrderChoices({ ...Object.fromEntries(values), Giorno, CodCoupon: this.CodApplicato })
  }

  /** Lets the cloud calculate the cart again, with its coupon. */
  setTotale(): Promise<Esito | undefined> {
    return this.calculate(this.scelte)
  }

  /** Tries the code that was typed. Does nothing without one. */
  async applicaCoupon(): Promise<Esito | undefined> {
    const CodCoupon = this.CodCoupon?.trim().toUpperCase() ?? ''
    this.CodCoupon = CodCoupon || null
    return CodCoupon ? this.calculate({ ...this.scelte, CodCoupon }) : undefined
  }

  /** The next calculation has no coupon. */
  removeCoupon(): void {
    Object.assign(this, { IDCoupon: null, CodCoupon: null, CodApplicato: null, ImportoCoupon: 0 })
  }

  /** The customer has to choose this again. */
  leave(scelta: Scelta): void {
    Object.assign(this, Object.fromEntries([scelta, ...PARTS[scelta]].map((name) => [name, null])))
  }

  /** Empties all fields. */
  resetFileds(): void {
    this.clear()
  }

  /** Nothing when a later calculation has begun meanwhile. */
  private async calculate(scelte: OrderChoices): Promise<Esito | undefined> {
    const run = Symbol('run')
    running.set(this, run)
    const { esitoCoupon, ...totali } = await Ordine.calcolaTotali(this.app, scelte)
    if (running.get(this) !== run) return undefined
    running.delete(this)
    // The code that the customer is typing must not change.
    const { CodCoupon } = (this.CodCoupon ?? '') === scelte.CodCoupon ? totali : this
    Object.assign(this, totali, { CodCoupon, CodApplicato: totali.CodCoupon })
    return esitoCoupon
  }
}
