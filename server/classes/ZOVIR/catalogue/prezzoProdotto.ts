// What a product costs with the options that a customer has chosen, and how the cart describes them. The page shows the
// price and the cloud decides it, both by these functions.

import { formatCents, toCents } from '../../library/money'
import { formatNumToLocal } from '../../library/numbers'
import { vlTipoAssemblato } from '../../valueLists/app'

const { Variabile, Prenotabile, Multi } = vlTipoAssemblato

export interface Prodotto {
  readonly Prezzo: number | null
  /** Put together from options, which his `Tipo` says how to price. */
  readonly Assemblato: boolean | null
  /** `vlTipoAssemblato` */
  readonly Tipo: string | null
}

export interface OpzioneScelta {
  readonly Prezzo: number | null
  readonly Quantita: number
}

/** Of one piece, in cents. The options make the price of products whose type says so, and of no other. */
export function prezzoUnitario(prodotto: Prodotto, scelte: readonly OpzioneScelta[]): number {
  return prezzoDaOpzioni(prodotto) ? prezzoOpzioni(scelte) : toCents(prodotto.Prezzo)
}

/**
 * The same where customers tick as many options as they like: these make the price, but never one below that which the
 * product has alone.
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
  /** Name of the group. */
  readonly DescCategoria: string | null
  readonly Nome: string | null
}

/** "Impasto: integrale (qt.2) - €3,00", a line for each option in the order of the groups' names. */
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

/** Whether the lines of carts and orders tell what each option costs. */
export function mostraPrezziOpzioni({ Tipo }: Prodotto): boolean {
  return Tipo === Variabile || Tipo === Multi
}

/** An option in the picker of its group. */
export function etichettaOpzione(
  { Nome, Prezzo }: { readonly Nome: string | null; readonly Prezzo: number | null },
  prodotto: Prodotto,
): string {
  const name = Nome ?? ''
  return prezzoDaOpzioni(prodotto) && (Prezzo ?? 0) > 0
    ? `${name} - €  ${formatNumToLocal(Prezzo, true)}`
    : name
}
