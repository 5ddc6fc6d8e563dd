// Push messages to the customers of a tenant.

import * as tables from '../../DBVyk/promotionTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'

export class Notifica extends dataClass(tables.Notifica) {}

export class NotificaLingua extends dataClass(tables.NotificaLingua) {}

export class VNotifica extends languageView('ZOVIR.VNotifica', tables.Notifica, {
  texts: tables.NotificaLingua,
  by: 'IDNotifica',
  show: ['Titolo', 'Descrizione', 'Immagine'],
}) {}
