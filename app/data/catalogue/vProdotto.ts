// A product in the user's language, as customers see and choose it.

import { Collection } from '../../../runtime'
import * as tables from '../../tables/catalogueTables'
import { toEuro } from '../../library/money'
import { vlTipoAssemblato } from '../../valueLists/app'
import { languageView } from '../base/languageView'
import { VOpzione } from './opzione'
import type { VCategoriaOpzioni } from './opzione'
import { describeOptions, optionsPrice } from './productPrice'
import type { DescribedOption } from './productPrice'
import type { SentChoice } from './optionChoice'

export class VProdotto extends languageView(
  'ZOVIR.VProdotto',
  tables.Prodotto,
  {
    texts: tables.ProdottoLingua,
    by: 'IDProdotto',
    show: [
      'Nome',
      'Sottotitolo',
      'Descrizione',
      'DescrizioneSintetica',
      'Immagine1',
      'Immagine2',
      'Immagine3',
      'FilePdf',
      'CtaPdf',
    ],
  },
  {
    memory: {
      DescSelect: { type: 'vc' },
      /** How many the customer wants. */
      Quantita: { type: 'i' },
      /** The price that the page shows. */
      Totale: { type: 'd', scale: 2 },
    },
  },
) {
  protected chosen?: Collection<VOpzione>

  /** The chosen options. They belong to the collections of their groups, and are only shown in this one. */
  get collOptSelected(): Collection<VOpzione> {
    return (this.document.chosen ??= new Collection<VOpzione>(this.app, VOpzione))
  }

  override afterLoad(alreadyLoaded: boolean): void {
    if (alreadyLoaded) return
    this.assignValue('Quantita', 1)
    this.assignValue('Totale', this.Prezzo)
  }

  /** The choices in the form that a new line of the cart needs. */
  getScelte(): SentChoice[] {
    return Array.from(this.collOptSelected, ({ Codice, Quantita }) => ({
      IDOpzione: Codice ?? '',
      Quantita: Quantita ?? 1,
    }))
  }

  /** The chosen options as lines of HTML. They have prices if the product's price depends on them. */
  getDescOpzioni(): string {
    return describeOptions(this.optionsChosen(), this.Tipo === vlTipoAssemblato.Variabile)
  }

  /** The same for products with any number of options. They have prices unless the product's own is fixed. */
  getDescOpzioniVar(): string {
    return describeOptions(this.optionsChosen(), this.Tipo !== vlTipoAssemblato.Fisso)
  }

  /** Adds up the prices of the chosen options. */
  setPrzTotale(): void {
    this.Totale = toEuro(optionsPrice(this.optionsChosen()))
  }

  /** Chooses the options that are always chosen. */
  async loadOptSelected(collCatOpzioni: Iterable<VCategoriaOpzioni>): Promise<void> {
    this.collOptSelected.clear()
    for (const { Nome, collOpzioni } of collCatOpzioni) {
      await collOpzioni.load()
      const fixed = [...collOpzioni].find(({ Fisso }) => Fisso)
      if (!fixed) continue
      fixed.DescCategoria = Nome
      this.collOptSelected.add(fixed, { takeOwnership: false })
    }
  }

  private optionsChosen(): DescribedOption[] {
    return Array.from(this.collOptSelected, ({ DescCategoria, Nome, Prezzo, Quantita }) => ({
      DescCategoria,
      Nome,
      Prezzo,
      Quantita: Quantita ?? 0,
    }))
  }
}
