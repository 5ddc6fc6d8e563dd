// News of a tenant's app.

import type { TranslatableText } from '../../../common/texts'
import { translatorOf } from '../../../runtime'
import type { ValidationReason } from '../../../runtime'
import * as tables from '../../tables/promotionTables'
import { vlTipoCollegamento } from '../../valueLists/app'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import { CAMPO_OBBLIGATORIO, requireColumns } from '../base/required'
import { inUserLanguage, textsOf } from '../base/texts'

const PERIODO = { id: 'AVUU8hca+rriG4G5STTSJw==', t: 'Periodo non corretto' }
/**
 * The kinds of link that need a destination. The three inside the app share one message, an
 * external address has its own.
 */
const { UrlEsterno, SezioneInterna, Prodotto, Negozio } = vlTipoCollegamento
/** For each kind of link, the message when its destination is missing. */
const DESTINAZIONI: ReadonlyMap<number, TranslatableText> = new Map([
  [UrlEsterno, { t: 'Specifica un url' }],
  ...[SezioneInterna, Prodotto, Negozio].map((tipo) => [tipo, { t: "Specifica un'opzione" }] as const),
])

/**
 * The news itself holds period and link, while titles and pictures are in `NewsLingua`, one record
 * for each text, tied to it by `IDNews`.
 */
export class News extends dataClass(tables.News, {
  collections: textsOf('ZOVIR.NewsLingua', tables.NewsLingua, 'IDNews'),
}) {
  override onValidate(reason: ValidationReason): void {
    if (reason !== 'save' || this.deleted) return
    const { DataInizio, DataFine, Tipo } = this
    requireColumns(this, ['DataInizio', 'DataFine'])
    // Equal times are refused as well, as such a period would have no length. When one of the
    // dates is missing, only the check above reports it.
    if (DataInizio && DataFine && DataInizio >= DataFine)
      this.setError(translatorOf(this.app)(PERIODO), 'DataFine')
    if (!Tipo) this.setError(translatorOf(this.app)(CAMPO_OBBLIGATORIO), 'Tipo')
    // A kind without an entry in the map finds no message, and its `Link` stays optional. A
    // missing kind is looked up as 0, after its own error has been set.
    const text = DESTINAZIONI.get(Tipo ?? 0)
    if (text) requireColumns(this, ['Link'], text)
  }
}

export class NewsLingua extends inUserLanguage(dataClass(tables.NewsLingua)) {
  override onValidate(reason: ValidationReason): void {
    // `Sottotitolo` and `Immagine2` may stay empty. A text that is being deleted isn't checked.
    if (reason === 'save' && !this.isDeleted()) requireColumns(this, ['Titolo', 'Descrizione', 'Immagine1'])
  }
}

/**
 * What readers load: each news item together with the columns listed here from its text, so that
 * they needn't load `collTesto`.
 */
export class VNews extends languageView('ZOVIR.VNews', tables.News, {
  texts: tables.NewsLingua,
  by: 'IDNews',
  show: ['Titolo', 'Sottotitolo', 'Descrizione', 'Immagine1', 'Immagine2'],
}) {}
