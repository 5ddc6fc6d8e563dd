// The kinds of delivery that a shop offers, with the cost and the minimum order of each.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'

/** The tiers name the shop as well, so those of a copied shop have to get its key. */
const TIER_KEYS = { IDNegozioTipoConsegna: 'Codice', IDNegozio: 'IDNegozio' } as const

export class NegozioTipoConsegna extends dataClass(tables.NegozioTipoConsegna, {
  defaults: { Attivo: false, CostoFisso: 0, PercCommissione: 0 },
  collections: {
    collScaglione: { of: 'ZOVIR.Scaglione', keys: TIER_KEYS },
    collScaglioneDistanza: { of: 'ZOVIR.ScaglioneDistanza', keys: TIER_KEYS },
  },
}) {}
