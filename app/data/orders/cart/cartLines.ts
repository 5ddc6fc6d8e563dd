// Prices and texts of the lines in a cart. The phone shows them at once, and the cloud stores its own result.

import type { Translate } from '../../../../runtime'
import { sameKey } from '../../../../common/ids'
import { toCents, toEuro } from '../../../library/money'
import { decodeHTML } from '../../../library/texts'
import { vlTipoAssemblato } from '../../../valueLists/app'
import { TESTO_LUNGO } from '../../base/lengths'
import { describeOptions, showsOptionPrices, unitPrice, variantsPrice } from '../../catalogue/productPrice'
import type { DescribedOption, PricedProduct } from '../../catalogue/productPrice'
import type { Carrello } from './carrello'

export interface SoldProduct extends PricedProduct {
  readonly Codice: string | null
  readonly IDNegozio: string | null
  readonly Nome: string | null
  readonly DescrizioneSintetica: string | null
  readonly FilePdf: string | null
}

const LONGEST_DESCRIPTION = 500

/** Fills in the line's description of the product and its price. */
export function fillLine(line: Carrello, prodotto: SoldProduct, scelte: readonly DescribedOption[]): void {
  const { Assemblato, Tipo, FilePdf } = prodotto
  line.IDNegozio = prodotto.IDNegozio
  line.IDProdotto = prodotto.Codice
  line.NomeProdotto = prodotto.Nome
  line.DescBreveProdotto = prodotto.DescrizioneSintetica
  line.Assemblato = Assemblato === true
  line.TipoProdotto = Tipo
  line.Sconto = 0
  line.Prezzo = toEuro((line.Varianti ? variantsPrice : unitPrice)(prodotto, scelte))
  line.DescOpzioni = Assemblato ? describeOptions(scelte, line.Varianti || showsOptionPrices(prodotto)) : null
  if (FilePdf && line.TestoBundle) line.DescOpzioni = asMarkup(line.TestoBundle)
  priceLine(line)
}

/** Must be called after each change of the quantity. */
export function priceLine(line: Pick<Carrello, 'Prezzo' | 'Quantita' | 'Totale'>): void {
  line.Totale = toEuro(toCents(line.Prezzo) * (line.Quantita ?? 0))
}

/** Why the line can't be stored. Empty when it can. */
export function errorOfLine({ DescOpzioni }: Carrello, translate: Translate): string {
  const isLong = (DescOpzioni ?? '').length > LONGEST_DESCRIPTION
  return isLong ? translate(TESTO_LUNGO, { n: LONGEST_DESCRIPTION }) : ''
}

/** Whether the product can only be reserved. A cart with such a product can't have any other. */
export function isToReserve({ TipoProdotto }: { readonly TipoProdotto: string | null }): boolean {
  return TipoProdotto === vlTipoAssemblato.Prenotabile
}

/** Whether these lines can be ordered together. */
export function isOneCart(lines: readonly Pick<Carrello, 'IDNegozio' | 'TipoProdotto'>[]): boolean {
  const isOneShop = lines.every(({ IDNegozio }) => sameKey(IDNegozio, lines[0]!.IDNegozio))
  return isOneShop && (lines.length === 1 || !lines.some(isToReserve))
}

function asMarkup(text: string): string {
  return decodeHTML(text).replace(/\r\n|\r|\n/g, '<br>')
}
