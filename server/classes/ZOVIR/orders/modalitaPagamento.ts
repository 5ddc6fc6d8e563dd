// The ways in which customers can pay.

import * as tables from '../../DBVyk/orderTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'

export class ModalitaPagamento extends dataClass(tables.ModalitaPagamento) {}

export class ModalitaPagamentoLingua extends dataClass(tables.ModalitaPagamentoLingua) {}

/**
 * Rows come from ModalitaPagamento and texts from ModalitaPagamentoLingua, matched through
 * IDModalita; Descrizione is the only column it names to show.
 */
export class VModPagameto extends languageView('ZOVIR.VModPagameto', tables.ModalitaPagamento, {
  texts: tables.ModalitaPagamentoLingua,
  by: 'IDModalita',
  show: ['Descrizione'],
}) {}
