// The kinds of delivery that a shop offers, with the cost and the minimum order of each.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'

export class NegozioTipoConsegna extends dataClass(tables.NegozioTipoConsegna, {
  defaults: { Attivo: false, CostoFisso: 0, PercCommissione: 0 },
  collections: {
    collScaglione: { of: 'ZOVIR.Scaglione', keys: { IDNegozioTipoConsegna: 'Codice' } },
    collScaglioneDistanza: { of: 'ZOVIR.ScaglioneDistanza', keys: { IDNegozioTipoConsegna: 'Codice' } },
  },
}) {}
