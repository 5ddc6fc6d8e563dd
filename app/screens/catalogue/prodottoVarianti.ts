// The page of a product with any number of options, which make its price.

import { screenOf } from '../../../runtime'
import type { VCategoriaOpzioni, VOpzione } from '../../data/catalogue/opzione'
import { variantsPrice } from '../../data/catalogue/productPrice'
import type { VProdotto } from '../../data/catalogue/vProdotto'
import { chooseSeveral } from '../shared/choice'
import { chosenOptions, ProdottoDettaglio } from './prodottoDettaglio'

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

  protected override canTakeSeveral(): boolean {
    return false
  }

  /** In a group where the customer must choose, he chooses exactly one option. */
  protected override askForOptions(
    gruppo: VCategoriaOpzioni,
    before: readonly VOpzione[],
  ): Promise<readonly VOpzione[] | undefined> {
    if (gruppo.Obbligatorio) return super.askForOptions(gruppo, before)
    return chooseSeveral(this.app, {
      title: { t: gruppo.Nome ?? '' },
      rows: [...gruppo.collOpzioni],
      label: ({ NomePrezzo }) => NomePrezzo ?? '',
      isChosen: (option) => before.includes(option),
      empty: { t: 'Nessuna opzione disponibile' },
    })
  }
}
