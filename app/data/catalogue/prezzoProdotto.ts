// The price of a product with the chosen options, and their description in the cart. The page shows the price and the
// cloud decides it. Both use these functions.

import { formatCents, toCents } from '../../library/money'
import { formatNumToLocal } from '../../library/numbers'
import { vlTipoAssemblato } from '../../valueLists/app'

const { Variabile, Prenotabile, Multi } = vlTipoAssemblato

export interface Prodotto {
  readonly Prezzo: number | null
  /** The customer puts the product together from options. `Tipo` says how they make the price. */
  readonly Assemblato: boolean | null
  /** `vlTipoAssemblato` */
  readonly Tipo: string | null
}

export interface OpzioneScelta {
  readonly Prezzo: number | null
  readonly Quantita: number
}

/** The price of one piece, in cents. Only for some kinds of products do the options count. */
export function prezzoUnitario(prodotto: Prodotto, scelte: readonly OpzioneScelta[]): number {
  return prezzoDaOpzioni(prodotto) ? prezzoOpzioni(scelte) : toCents(prodotto.Prezzo)
}

/**
 * The same for products of which customers tick any number of options. The options make the price, but it is never
 * lower than that of the product alone.
 */
export function prezzoVarianti(prodotto: Prodotto, scelte: readonly OpzioneScelta[]): number {
  return Math.max(prezzoUnitario(prodotto, scelte), prezzoOpzioni(scelte))
}

export function prezzoOpzioni(scelte: readonly OpzioneScelta[]): number {
  return scelte.reduce((sum, { Prezzo, Quantita }) => sum + toCents(Prezzo) * Quantita, 0)
}

export function prezzoDaOpzioni({ Assemblato, Tipo }: Prodotto): boolean {
  return Boolean(Assemblato) && (Tipo === Variabile || Tipo === Prenotabile)
}

export interface OpzioneDescritta extends OpzioneScelta {
  /** The name of the group. */
  readonly DescCategoria: string | null
  readonly Nome: string | null
}

/** One line for each option, sorted by the names of their groups: "Impasto: integrale (qt.2) - €3,00". */
export function descriviOpzioni(scelte: readonly OpzioneDescritta[], withPrices: boolean): string {
  const groupOf = ({ DescCategoria }: OpzioneDescritta): string => DescCategoria ?? ''
  return scelte
    .toSorted((a, b) => Number(groupOf(a) > groupOf(b)) - Number(groupOf(a) < groupOf(b)))
    .map((scelta) => `${groupOf(scelta)}: ${scelta.Nome ?? ''}${withPrices ? quantityAndPrice(scelta) : ''}`)
    .join('<br>')
}

function quantityAndPrice({ Prezzo, Quantita }: OpzioneScelta): string {
  const quantity = Quantita > 1 ? ` (qt.${Quantita})` : ''
  return (Prezzo ?? 0) > 0 ? `${quantity} - €${formatCents(toCents(Prezzo) * Quantita)}` : quantity
}

/** Whether carts and orders show the price of each option. */
export function mostraPrezziOpzioni({ Tipo }: Prodotto): boolean {
  return Tipo === Variabile || Tipo === Multi
}

/** The text of an option in the picker of its group. */
export function etichettaOpzione(
  { Nome, Prezzo }: { readonly Nome: string | null; readonly Prezzo: number | null },
  prodotto: Prodotto,
): string {
  const name = Nome ?? ''
  return prezzoDaOpzioni(prodotto) && (Prezzo ?? 0) > 0
    ? `${name} - €  ${formatNumToLocal(Prezzo, true)}`
    : name
}
