// Costs of a delivery in tiers: some for the value of the order, and some for the distance.

import * as tables from '../../tables/shopTables'
import { vlTipoConsegna } from '../../valueLists/app'
import { dataClass } from '../base/dataClass'
import { MARK } from '../base/mark'

export class Scaglione extends dataClass(tables.Scaglione, {
  defaults: { TipoConsegna: vlTipoConsegna.Domicilio, DaEuro: 0, AEuro: 0, Costo: 0 },
  memory: MARK,
  derived: { Attivo: { type: 'b', relation: 'Fk_Scaglione_NegozioTipoConsegna', column: 'Attivo' } },
}) {}

export class ScaglioneDistanza extends dataClass(tables.ScaglioneDistanza, {
  defaults: { TipoConsegna: vlTipoConsegna.Domicilio, DaMetri: 0, AMetri: 0, Costo: 0 },
  memory: MARK,
  derived: { Attivo: { type: 'b', relation: 'Fk_ScaglioneDistanza_NegozioTipoConsegna', column: 'Attivo' } },
}) {}
