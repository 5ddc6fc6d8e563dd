// The ways in which customers can pay.

import * as tables from '../../../tables/orderTables'
import { dataClass } from '../../base/dataClass'
import { languageView } from '../../base/languageView'
import { MARK } from '../../base/mark'

/**
 * A new way of payment isn't by card unless somebody says so. Its texts are the rows whose
 * `IDModalita` is its `Codice`.
 */
export class ModalitaPagamento extends dataClass(tables.ModalitaPagamento, {
  defaults: { Carta: false },
  collections: { collLingua: { of: 'ZOVIR.ModalitaPagamentoLingua', keys: { IDModalita: 'Codice' } } },
}) {}

export class ModalitaPagamentoLingua extends dataClass(tables.ModalitaPagamentoLingua) {}

/**
 * Takes `Descrizione` from the texts. It doesn't extend `ModalitaPagamento`, so it has to repeat
 * the default for `Carta`.
 */
export class VModPagameto extends languageView(
  'ZOVIR.VModPagameto',
  tables.ModalitaPagamento,
  { texts: tables.ModalitaPagamentoLingua, by: 'IDModalita', show: ['Descrizione'] },
  { defaults: { Carta: false }, memory: MARK },
) {}
