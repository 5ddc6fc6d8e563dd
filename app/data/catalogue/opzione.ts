// The options of a product from which customers choose, and their groups.

import { as, join, source } from '../../../runtime'
import * as tables from '../../tables/catalogueTables'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import { optionLabel } from './productPrice'
import { MARK } from '../base/mark'

export class CategoriaOpzione extends dataClass(tables.CategoriaOpzione, {
  collections: {
    collCategoriaOpzioniLingua: {
      of: 'ZOVIR.CategoriaOpzioniLingua',
      keys: { IDCategoriaOpzioni: 'Codice' },
    },
    collOpzione: { of: 'ZOVIR.Opzione', keys: { IDCategoriaOpzione: 'Codice' } },
  },
}) {}

export class CategoriaOpzioniLingua extends dataClass(tables.CategoriaOpzioniLingua) {}

export class Opzione extends dataClass(tables.Opzione, {
  collections: { collOpzioneLingua: { of: 'ZOVIR.OpzioneLingua', keys: { IDOpzione: 'Codice' } } },
}) {}

export class OpzioneLingua extends dataClass(tables.OpzioneLingua) {}

/** A group of options as the product's page shows it. */
export class VCategoriaOpzioni extends languageView(
  'ZOVIR.VCategoriaOpzioni',
  tables.CategoriaOpzione,
  {
    texts: tables.CategoriaOpzioniLingua,
    by: 'IDCategoriaOpzioni',
    show: ['Nome', 'Descrizione'],
  },
  {
    defaults: { Obbligatorio: false, QtaVisibile: false },
    memory: {
      Selezionato: { type: 'b' },
      /** How many times the customer takes the option that he chooses here. */
      QtaOpt: { type: 'i' },
    },
    collections: {
      collOpzioni: { of: 'ZOVIR.VOpzione', keys: { IDCategoriaOpzione: 'Codice' }, orderBy: 'Nome' },
    },
  },
) {
  override afterLoad(alreadyLoaded: boolean): void {
    if (!alreadyLoaded) this.assignValue('QtaOpt', 1)
  }
}

export class VOpzione extends languageView(
  'ZOVIR.VOpzione',
  tables.Opzione,
  {
    texts: tables.OpzioneLingua,
    by: 'IDOpzione',
    show: ['Nome'],
  },
  {
    defaults: { Fisso: false, Prezzo: 0 },
    memory: {
      ...MARK,
      /** The kind of the product. */
      TipoAssemblato: { type: 'vc' },
      /** The name of the group. Set when the option is chosen. */
      DescCategoria: { type: 'vc' },
      Quantita: { type: 'i' },
      /** The option's text in the picker of its group. */
      NomePrezzo: { type: 'vc' },
      Selected: { type: 'b' },
    },
    joins: ({ IDCategoriaOpzione }) => {
      const group = source(tables.CategoriaOpzione, 'G')
      const product = source(tables.Prodotto, 'P')
      return {
        select: [as(product.Tipo, 'TipoAssemblato')],
        from: [
          join(group, group.Codice, IDCategoriaOpzione),
          join(product, product.Codice, group.IDProdotto),
        ],
      }
    },
  },
) {
  override afterLoad(alreadyLoaded: boolean): void {
    if (alreadyLoaded) return
    this.assignValue('Quantita', 1)
    // Only products that are put together have options, so this must be one.
    const prodotto = { Tipo: this.TipoAssemblato, Assemblato: true, Prezzo: null }
    this.assignValue('NomePrezzo', optionLabel(this, prodotto))
  }
}
