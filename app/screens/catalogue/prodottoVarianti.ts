// The page of a product with any number of options, which make its price.

import { screenOf } from '../../../runtime'
import type { VCategoriaOpzioni, VOpzione } from '../../data/catalogue/opzione'
import { optionLabel, variantsPrice } from '../../data/catalogue/productPrice'
import type { VProdotto } from '../../data/catalogue/vProdotto'
import { vlTipoAssemblato } from '../../valueLists/app'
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

  /** Whatever kind of product this is, its options make the price. */
  protected override labelOf(option: VOpzione): string {
    return optionLabel(option, { Tipo: vlTipoAssemblato.Variabile, Assemblato: true, Prezzo: null })
  }

  protected override canTakeSeveral(): boolean {
    return false
  }

  /** In a group where the customer must choose, he chooses exactly one option. A menu of a fixed price includes only one. */
  protected override askForOptions(
    gruppo: VCategoriaOpzioni,
    before: readonly VOpzione[],
  ): Promise<readonly VOpzione[] | undefined> {
    if (gruppo.Obbligatorio || this.prodotto.Tipo === vlTipoAssemblato.Fisso)
      return super.askForOptions(gruppo, before)
    return chooseSeveral(this.app, {
      title: { t: gruppo.Nome ?? '' },
      rows: [...gruppo.collOpzioni],
      label: (option) => this.labelOf(option),
      isChosen: (option) => before.includes(option),
      empty: { t: 'Nessuna opzione disponibile' },
    })
  }
}
