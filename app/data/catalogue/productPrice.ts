// The price of a product with the chosen options, and their description in the cart. The page shows the price and the
// cloud decides it. Both use these functions.

import { formatCents, toCents } from '../../library/money'
import { formatNumToLocal } from '../../library/numbers'
import { vlTipoAssemblato } from '../../valueLists/app'

const { Variabile, Prenotabile, Multi } = vlTipoAssemblato

export interface PricedProduct {
  readonly Prezzo: number | null
  /** The customer puts the product together from options. `Tipo` says how they make the price. */
  readonly Assemblato: boolean | null
  /** `vlTipoAssemblato` */
  readonly Tipo: string | null
  /** A document that tells what there is. The customer then writes what he wants. */
  readonly FilePdf?: string | null
}

export interface ChosenOption {
  readonly Prezzo: number | null
  readonly Quantita: number
}

/** The price of one piece, in cents. Only for some kinds of products do the options count. */
export function unitPrice(prodotto: PricedProduct, scelte: readonly ChosenOption[]): number {
  return isPricedByOptions(prodotto) ? optionsPrice(scelte) : toCents(prodotto.Prezzo)
}

/** The same where customers tick any number of options. Each is paid, beside the price that the product has of its own. */
export function variantsPrice(prodotto: PricedProduct, scelte: readonly ChosenOption[]): number {
  return optionsPrice(scelte) + (isPricedByOptions(prodotto) ? 0 : toCents(prodotto.Prezzo))
}

/**
 * An option that makes the product cheaper counts once, and no product costs less than nothing. Otherwise sixty times "no
 * olives" would pay for the whole cart.
 */
export function optionsPrice(scelte: readonly ChosenOption[]): number {
  const prices = scelte.map(({ Prezzo, Quantita }) => toCents(Prezzo) * ((Prezzo ?? 0) < 0 ? 1 : Quantita))
  return Math.max(
    0,
    prices.reduce((sum, price) => sum + price, 0),
  )
}

export function isPricedByOptions(prodotto: PricedProduct): boolean {
  return hasOptions(prodotto) && (prodotto.Tipo === Variabile || prodotto.Tipo === Prenotabile)
}

/** Whether the customer chooses among options. */
export function hasOptions({ Assemblato, FilePdf }: Omit<PricedProduct, 'Prezzo' | 'Tipo'>): boolean {
  return Boolean(Assemblato) && !FilePdf
}

export interface DescribedOption extends ChosenOption {
  /** The name of the group. */
  readonly DescCategoria: string | null
  readonly Nome: string | null
}

/** One line for each option, sorted by the names of their groups: "Impasto: integrale (qt.2) - €3,00". */
export function describeOptions(scelte: readonly DescribedOption[], withPrices: boolean): string {
  const groupOf = ({ DescCategoria }: DescribedOption): string => DescCategoria ?? ''
  return scelte
    .toSorted((a, b) => Number(groupOf(a) > groupOf(b)) - Number(groupOf(a) < groupOf(b)))
    .map((scelta) => `${groupOf(scelta)}: ${scelta.Nome ?? ''}${withPrices ? quantityAndPrice(scelta) : ''}`)
    .join('<br>')
}

function quantityAndPrice({ Prezzo, Quantita }: ChosenOption): string {
  const quantity = Quantita > 1 ? ` (qt.${Quantita})` : ''
  return (Prezzo ?? 0) > 0 ? `${quantity} - €${formatCents(toCents(Prezzo) * Quantita)}` : quantity
}

/** Whether carts and orders show the price of each option. */
export function showsOptionPrices({ Tipo }: PricedProduct): boolean {
  return Tipo === Variabile || Tipo === Multi
}

/** The text of an option in the picker of its group. */
export function optionLabel(
  { Nome, Prezzo }: { readonly Nome: string | null; readonly Prezzo: number | null },
  prodotto: PricedProduct,
): string {
  const name = Nome ?? ''
  return isPricedByOptions(prodotto) && (Prezzo ?? 0) > 0
    ? `${name} - €  ${formatNumToLocal(Prezzo, true)}`
    : name
}
