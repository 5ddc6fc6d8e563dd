// Push messages to the customers of a tenant.

import { readOnCloud } from '../../../runtime'
import * as tables from '../../tables/promotionTables'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import { inUserLanguage, textsOf } from '../base/texts'

export class Notifica extends dataClass(tables.Notifica, {
  defaults: { Inviata: false },
  collections: textsOf('ZOVIR.NotificaLingua', tables.NotificaLingua, 'IDNotifica'),
}) {
  override onInserting(): void {
    // A copy of a campaign has not been sent. The flag changes once more when it is stored.
    if (this.inserted) Object.assign(this, { Inviata: false, DataInviata: null })
  }
}

export class NotificaLingua extends inUserLanguage(dataClass(tables.NotificaLingua)) {}

export class VNotifica extends languageView(
  'ZOVIR.VNotifica',
  tables.Notifica,
  {
    texts: tables.NotificaLingua,
    by: 'IDNotifica',
    show: ['Titolo', 'Descrizione', 'Immagine'],
  },
  {
    cloud: {
      /**
       * Opens a campaign by its key, which only people know who have got the message. A reader of another language gets
       * the town's text.
       */
      apri: readOnCloud<[codice: string], VNotifica | null>(),
    },
  },
) {}
