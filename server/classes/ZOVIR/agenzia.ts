// An agency: the shops of several towns behind one address.

import { columnsOf, defineSchema } from '../../do/documentSchema'
import { documentClass } from '../../do/documentClass'
import * as tables from '../DBVyk/tenantTables'

const schema = defineSchema({
  name: 'ZOVIR.Agenzia',
  model: 'DBVyk',
  table: 'Agenzia',
  properties: columnsOf(tables.Agenzia),
  relations: [{ name: 'Fk_Agenzia_App', class: 'ZOVIR.Appl', keys: { IDApp: 'Codice' } }],
})

export class Agenzia extends documentClass(schema) {}

declare module '../../do/documentSchema' {
  interface DocumentClasses {
    'ZOVIR.Agenzia': Agenzia
  }
}
