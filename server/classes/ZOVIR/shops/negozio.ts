// A shop of an app. Everything that customers see of it and everything about its deliveries hangs on this record.

import { Negozio as table, NegozioLingua } from '../../DBVyk/shopTables'
import { onCloud } from '../../../runtime'
import type { ListOf } from '../../../runtime'
import { dataClass } from '../dataClass'
import type { Appl } from '../tenants/appl'
import type { Apertura } from './apertura'
import type { VFasceOrarie } from './fasciaOraria'
import { testiDi } from '../testi'
import * as queries from './negozioQueries'
import type { NegozioTipoConsegna } from './negozioTipoConsegna'
import type { Cerchio } from './zone'

/** What a list of shops shows of each besides its record. */
export interface StatoNegozio extends Apertura {
  readonly Codice: string
  /** Those that customers can choose now. */
  readonly tipiConsegna: readonly Pick<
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
    /** Metres from the customer. */
    Distanza: { type: 'i' },
    /** Delivers today. */
    ConsegnaOggi: { type: 'b' },
    /** When it opens or closes, as customers read it. */
    MsgApertura: { type: 'vc' },
    FasciaOraria: {},
    /** Closed for a while. */
    Chiuso: { type: 'b' },
  },
  collections: {
    collTipoConsegna: {
      of: 'ZOVIR.NegozioTipoConsegna',
      keys: { IDNegozio: 'Codice' },
      orderBy: 'TipoConsegna',
    },
    ...testiDi('ZOVIR.NegozioLingua', NegozioLingua, 'IDNegozio'),
    collScaglioni: { of: 'ZOVIR.Scaglione', orderBy: 'TipoConsegna', query: queries.scaglioni },
    collZoneConsegna: { of: 'ZOVIR.ZonaConsegna', keys: { IDNegozio: 'Codice' } },
    collTag: { of: 'ZOVIR.NegozioTag', keys: { IDNegozio: 'Codice' }, orderBy: 'Tag' },
    collCatProdotto: {
      of: 'ZOVIR.VCategoriaProdotto',
      keys: { IDNegozio: 'Codice' },
      query: queries.categorieInLingua,
    },
    collCoupon: { of: 'ZOVIR.VCoupon', query: queries.couponInLingua },
    collScaglioniDistanza: {
      of: 'ZOVIR.ScaglioneDistanza',
      orderBy: 'TipoConsegna',
      query: queries.scaglioniDistanza,
    },
    collChiusure: { of: 'ZOVIR.ChiusuraNegozio', keys: { IDNegozio: 'Codice' } },
    /** Closures that aren't over yet. */
    collChiusureAttive: {
      of: 'ZOVIR.ChiusuraNegozio',
      keys: { IDNegozio: 'Codice' },
      query: queries.chiusureAttive,
    },
  },
  relations: [
    { name: 'Fk_Negozio_AppTable', class: 'ZOVIR.Appl', keys: { IDApp: 'Codice' } },
    { name: 'Fk_Negozio_CategoriaNegozio', class: 'ZOVIR.CategoriaNegozio', keys: { IDCategoria: 'Codice' } },
    {
      name: 'Fk_Negozio_CategoriaNegozio',
      class: 'ZOVIR.VCategoriaNegozio',
      keys: { IDCategoria: 'Codice' },
    },
    { name: 'Fk_Negozio_Agenzia', class: 'ZOVIR.Agenzia', keys: { IDAgenzia: 'Codice' } },
  ],
  cloud: {
    /** Of all shops of a list at once. */
    statoNegozi: onCloud<[codici: readonly string[]], StatoNegozio[]>(),
    /** The shop with its opening state. */
    sonoAperto: onCloud<[doNegozio: Negozio, doAppAttiva: Appl], Negozio>(),
    /** Of a day of the week, 0 for Sunday. `bOggi`: it is today, so only bands that haven't begun. */
    getCollFasceOrarie: onCloud<
      [codNegozio: string, nGiorno: number, bOggi: boolean],
      ListOf<VFasceOrarie>
    >(),
    /** The active ones nearer to a point than the radius, with their distances. */
    getNegoziSub: onCloud<[objFilter: Cerchio & { readonly IDApp: string }], ListOf<Negozio>>(),
  },
}) {}
