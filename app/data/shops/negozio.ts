// A shop of an app. Its collections have everything that customers see of it, and everything about its deliveries.

import { Negozio as table, NegozioLingua } from '../../tables/shopTables'
import { readOnCloud } from '../../../runtime'
import type { ListOf } from '../../../runtime'
import { dataClass } from '../base/dataClass'
import type { Appl } from '../tenants/appl'
import type { Opening } from './opening'
import type { VFasceOrarie } from './fasciaOraria'
import { formatData, ISO_DAY } from '../../library/dates'
import { textsOf } from '../base/texts'
import * as queries from './negozioQueries'
import type { NegozioTipoConsegna } from './negozioTipoConsegna'
import type { Circle } from './zones'

/** What lists and pages show of a shop besides its record. */
export interface StatoNegozio extends Opening {
  /** The kinds of delivery that customers can choose now. */
  readonly TipiConsegna: readonly Pick<
    NegozioTipoConsegna,
    'TipoConsegna' | 'TxtCostoMinimo' | 'ConsegnaGratuita'
  >[]
}

export class Negozio extends dataClass(table, {
  defaults: {
    DataInserimento: 'now',
    Attivo: false,
    Evidenza: false,
    TknAttivo: false,
    Commissione: false,
    OrdineMinimo: 0,
  },
  derived: { NomeAgenzia: { type: 'vc', relation: 'Fk_Negozio_Agenzia', column: 'Nome' } },
  memory: {
    bCanOrderNow: { type: 'b' },
    nextEnableTime: { type: 'vc' },
    DescCategoria: {},
    /** The distance from the customer in metres. */
    Distanza: { type: 'i' },
    /** True when the shop delivers today. */
    ConsegnaOggi: { type: 'b' },
    /** When the shop opens or closes, in words for customers. */
    MsgApertura: { type: 'vc' },
    FasciaOraria: {},
    /** True when the shop is closed for some days. */
    Chiuso: { type: 'b' },
    TipiConsegna: {},
  },
  collections: {
    collTipoConsegna: {
      of: 'ZOVIR.NegozioTipoConsegna',
      keys: { IDNegozio: 'Codice' },
      orderBy: 'TipoConsegna',
    },
    ...textsOf('ZOVIR.NegozioLingua', NegozioLingua, 'IDNegozio'),
    collScaglioni: { of: 'ZOVIR.Scaglione', orderBy: 'TipoConsegna', query: queries.amountTiers },
    collZoneConsegna: { of: 'ZOVIR.ZonaConsegna', keys: { IDNegozio: 'Codice' } },
    collTag: { of: 'ZOVIR.NegozioTag', keys: { IDNegozio: 'Codice' }, orderBy: 'Tag' },
    collCatProdotto: {
      of: 'ZOVIR.VCategoriaProdotto',
      keys: { IDNegozio: 'Codice' },
      query: queries.translatedCategories,
    },
    collCoupon: { of: 'ZOVIR.VCoupon', query: queries.translatedCoupons },
    collScaglioniDistanza: {
      of: 'ZOVIR.ScaglioneDistanza',
      orderBy: 'TipoConsegna',
      query: queries.distanceTiers,
    },
    collChiusure: { of: 'ZOVIR.ChiusuraNegozio', keys: { IDNegozio: 'Codice' } },
    /** Closures that aren't over yet. */
    collChiusureAttive: {
      of: 'ZOVIR.ChiusuraNegozio',
      keys: { IDNegozio: 'Codice' },
      query: queries.openClosures,
    },
  },
  cloud: {
    /** The present state of a shop. Lists have it with their shops: see `Appl.elencoNegozi`. */
    stato: readOnCloud<[codice: string], StatoNegozio>(),
    /** The shop with its present state. */
    sonoAperto: readOnCloud<[doNegozio: Negozio, doAppAttiva: Appl], Negozio>(),
    /** The bands for a weekday, 0 for Sunday. `bOggi`: the day is today, so bands that have begun are left out. */
    getCollFasceOrarie: readOnCloud<
      [codNegozio: string, nGiorno: number, bOggi: boolean],
      ListOf<VFasceOrarie>
    >(),
    /** The active shops within the radius around a point, with their distances. */
    getNegoziSub: readOnCloud<[objFilter: Circle & { readonly IDApp: string }], ListOf<Negozio>>(),
  },
}) {
  declare TipiConsegna: StatoNegozio['TipiConsegna'] | null

  /** The day in the town. */
  get today(): string {
    return formatData(Date.now(), ISO_DAY)
  }
}
