// The ways in which a shop brings its goods to people: what each costs, and from which sum on.

import * as tables from '../../DBVyk/shopTables'
import { dataClass } from '../dataClass'

export class NegozioTipoConsegna extends dataClass(tables.NegozioTipoConsegna, {
  defaults: { Attivo: false, CostoFisso: 0, PercCommissione: 0 },
  collections: {
    collScaglione: { of: 'ZOVIR.Scaglione', keys: { IDNegozioTipoConsegna: 'Codice' } },
    collScaglioneDistanza: { of: 'ZOVIR.ScaglioneDistanza', keys: { IDNegozioTipoConsegna: 'Codice' } },
  },
}) {}
