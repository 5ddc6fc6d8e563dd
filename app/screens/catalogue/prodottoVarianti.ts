// The page of a product with any number of options, each of which is paid.

import { screenOf } from '../../../runtime'
import type { VCategoriaOpzioni, VOpzione } from '../../data/catalogue/opzione'
import { canTickSeveral } from '../../data/catalogue/optionChoice'
import { optionLabel, variantsPrice } from '../../data/catalogue/productPrice'
import type { VProdotto } from '../../data/catalogue/vProdotto'
import { vlTipoAssemblato } from '../../valueLists/app'
import { chooseSeveral } from '../shared/choice'
import { chosenOptions, ProdottoDettaglio } from './prodottoDettaglio'

/**
 * Changes only the decisions of the product page, while loading, drawing and adding to the cart
 * stay those of ProdottoDettaglio. Prices come from variantsPrice, and a group allows several
 * ticks where canTickSeveral says so. As each option is taken once, the counter belongs to the
 * whole product.
 */
export class ProdottoVarianti extends screenOf('ProdottoVarianti', {}, ProdottoDettaglio) {
  protected override get hasVariants(): boolean {
    return true
  }

  protected override isCounted(): boolean {
    return true
  }

  protected override priceOf(prodotto: VProdotto): number {
    return variantsPrice(prodotto, chosenOptions(prodotto))
  }

  /** Whatever kind of product this is, its options have prices. */
  protected override labelOf(option: VOpzione): string {
    // The label is made for an invented product without a price of its own, so the real product's
    // kind can't affect it.
    return optionLabel(option, { Tipo: vlTipoAssemblato.Variabile, Assemblato: true, Prezzo: null })
  }

  protected override canTakeSeveral(): boolean {
    return false
  }

  protected override askForOptions(
    gruppo: VCategoriaOpzioni,
    before: readonly VOpzione[],
  ): Promise<readonly VOpzione[] | undefined> {
    const { Nome, Obbligatorio, collOpzioni } = gruppo
    const opzioni = [...collOpzioni]
    // Other groups keep the inherited dialog, with at most one answer.
    if (!canTickSeveral({ Obbligatorio, opzioni })) return super.askForOptions(gruppo, before)
    return chooseSeveral(this.app, {
      title: { t: Nome ?? '' },
      rows: opzioni,
      label: (option) => this.labelOf(option),
      // Compares the records themselves, which works because the selection holds the same objects
      // as collOpzioni.
      isChosen: (option) => before.includes(option),
      empty: { t: 'Nessuna opzione disponibile' },
    })
  }
}
