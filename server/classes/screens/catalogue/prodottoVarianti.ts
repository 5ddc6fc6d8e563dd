// One product of which customers tick as many options as they like. These make its price.

import { screenOf } from '../../../runtime'
import type { VCategoriaOpzioni, VOpzione } from '../../ZOVIR/catalogue/opzione'
import { prezzoVarianti } from '../../ZOVIR/catalogue/prezzoProdotto'
import type { VProdotto } from '../../ZOVIR/catalogue/vProdotto'
import { chooseSeveral } from '../shared/choice'
import { chosenOptions, ProdottoDettaglio } from './prodottoDettaglio'

/**
 * Unlike the shop's screen, this one gets its record as objPro.
 */
declare module '../navigation/screens' {
  interface Screens {
    ProdottoVarianti: { readonly objPro: VProdotto }
  }
}

/**
 * The empty page and the third argument mean that layout and flow come from ProdottoDettaglio;
 * only the overrides below differ.
 */
export class ProdottoVarianti extends screenOf('ProdottoVarianti', {}, ProdottoDettaglio) {
  protected override get hasVariants(): boolean {
    return true
  }

  protected override isCounted(): boolean {
    return true
  }

  /**
   * Worked out anew on each call from the options chosen at that moment, so no stored price can go
   * stale.
   */
  protected override priceOf(prodotto: VProdotto): number {
    return prezzoVarianti(prodotto, chosenOptions(prodotto))
  }

  protected override canTakeSeveral(): boolean {
    return false
  }

  /** Of a group where something must be chosen it is one. */
  protected override askForOptions(
    gruppo: VCategoriaOpzioni,
    before: readonly VOpzione[],
  ): Promise<readonly VOpzione[] | undefined> {
    // An obligatory group keeps the parent's way of asking; only optional groups let the customer
    // tick several.
    if (gruppo.Obbligatorio) return super.askForOptions(gruppo, before)
    return chooseSeveral(this.app, {
      title: { t: gruppo.Nome ?? '' },
      rows: [...gruppo.collOpzioni],
      label: ({ NomePrezzo }) => NomePrezzo ?? '',
      // Compares by identity: `before` must hold the very objects of the group's collection, since
      // equal copies would appear unticked.
      isChosen: (option) => before.includes(option),
      empty: { t: 'Nessuna opzione disponibile' },
    })
  }
}
