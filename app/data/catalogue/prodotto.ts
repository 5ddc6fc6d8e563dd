// What a shop sells.

import type { Validation, ValidationReason } from '../../../runtime'
import * as tables from '../../tables/catalogueTables'
import { dataClass } from '../base/dataClass'
import { requireColumns } from '../base/required'
import { inUserLanguage, textsOf } from '../base/texts'

/**
 * collCatOpzioni holds the groups as the language view shows them, collFullCatOpz the stored
 * groups. duplicaProdotto loads the latter two levels deep before it copies, so that options and
 * texts come along.
 */
export class Prodotto extends dataClass(tables.Prodotto, {
  defaults: { Attivo: true, Prezzo: 0, Assemblato: false, Whatsapp: false, MostraPrezzo: true },
  collections: {
    ...textsOf('ZOVIR.ProdottoLingua', tables.ProdottoLingua, 'IDProdotto'),
    /** The same as `collDelTesto`, under the name that the back office uses. */
    collFullTesto: { of: 'ZOVIR.ProdottoLingua', keys: { IDProdotto: 'Codice' } },
    collCatOpzioni: { of: 'ZOVIR.VCategoriaOpzioni', keys: { IDProdotto: 'Codice' }, orderBy: 'Nome' },
    collFullCatOpz: { of: 'ZOVIR.CategoriaOpzione', keys: { IDProdotto: 'Codice' } },
    collTag: { of: 'ZOVIR.ProdottoTag', keys: { IDProdotto: 'Codice' }, orderBy: 'Tag' },
  },
}) {
  override onValidate(reason: ValidationReason, { property }: Validation): void {
    // A product that isn't put together keeps no Tipo. isOffered accepts null explicitly, so such
    // products stay listed.
    if (reason === 'save' && !this.deleted && !this.Assemblato) this.Tipo = null
    // Runs whichever way Whatsapp is switched, so a hidden price shows again.
    if (reason === 'change' && property === 'Whatsapp') this.MostraPrezzo = true
  }
}

const COPY = '-COPY'
const LONGEST_NAME = 80

export class ProdottoLingua extends inUserLanguage(dataClass(tables.ProdottoLingua)) {
  override onValidate(reason: ValidationReason): void {
    if (reason === 'save' && !this.isDeleted())
      requireColumns(this, ['Sottotitolo', 'DescrizioneSintetica', 'Descrizione'])
  }

  override onDuplicate(): void {
    // Shortened first so that the suffix always fits: 75 characters plus the 5 of "-COPY" make 80.
    // A missing name becomes just "-COPY".
    this.Nome = (this.Nome ?? '').slice(0, LONGEST_NAME - COPY.length) + COPY
  }
}

export class ProdottoTag extends dataClass(tables.ProdottoTag) {}
