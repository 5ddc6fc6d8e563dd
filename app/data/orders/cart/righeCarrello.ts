// Prices and texts of the lines in a cart. The phone shows them at once, and the cloud stores its own result.

import { sameKey } from '../../../../common/ids'
import type { Translate } from '../../../library/translation'
import { toCents, toEuro } from '../../../library/money'
import { decodeHTML } from '../../../library/texts'
import { vlTipoAssemblato } from '../../../valueLists/app'
import {
  descriviOpzioni,
  mostraPrezziOpzioni,
  prezzoUnitario,
  prezzoVarianti,
} from '../../catalogue/prezzoProdotto'
import type { OpzioneDescritta, Prodotto } from '../../catalogue/prezzoProdotto'
import type { Carrello } from './carrello'

export interface ProdottoInVendita extends Prodotto {
  readonly Codice: string | null
  readonly IDNegozio: string | null
  readonly Nome: string | null
  readonly DescrizioneSintetica: string | null
  readonly FilePdf: string | null
}

const TESTO_LUNGO = { t: 'Testo troppo lungo: al massimo @n caratteri.' }
const LONGEST_DESCRIPTION = 500

/** Fills in the line's description of the product and its price. */
export function compilaRiga(
  riga: Carrello,
  prodotto: ProdottoInVendita,
  scelte: readonly OpzioneDescritta[],
): void {
  const { Assemblato, Tipo, FilePdf } = prodotto
  riga.IDNegozio = prodotto.IDNegozio
  riga.IDProdotto = prodotto.Codice
  riga.NomeProdotto = prodotto.Nome
  riga.DescBreveProdotto = prodotto.DescrizioneSintetica
  riga.Assemblato = Assemblato === true
  riga.TipoProdotto = Tipo
  riga.Sconto = 0
  riga.Prezzo = toEuro((riga.Varianti ? prezzoVarianti : prezzoUnitario)(prodotto, scelte))
  riga.DescOpzioni = Assemblato
    ? descriviOpzioni(scelte, riga.Varianti || mostraPrezziOpzioni(prodotto))
    : null
  if (FilePdf && riga.TestoBundle) riga.DescOpzioni = inMarkup(riga.TestoBundle)
  calcolaRiga(riga)
}

/** Must be called after each change of the quantity. */
export function calcolaRiga(riga: Pick<Carrello, 'Prezzo' | 'Quantita' | 'Totale'>): void {
  riga.Totale = toEuro(toCents(riga.Prezzo) * (riga.Quantita ?? 0))
}

/** Why the line can't be stored. Empty when it can. */
export function erroreRiga({ DescOpzioni }: Carrello, translate: Translate): string {
  const isLong = (DescOpzioni ?? '').length > LONGEST_DESCRIPTION
  return isLong ? translate(TESTO_LUNGO, { n: LONGEST_DESCRIPTION }) : ''
}

/** Whether the product can only be reserved. A cart with such a product can't have any other. */
export function isPrenotabile({ TipoProdotto }: { readonly TipoProdotto: string | null }): boolean {
  return TipoProdotto === vlTipoAssemblato.Prenotabile
}

/** Whether these lines can be ordered together. */
export function isUnCarrello(righe: readonly Pick<Carrello, 'IDNegozio' | 'TipoProdotto'>[]): boolean {
  const isOneShop = righe.every(({ IDNegozio }) => sameKey(IDNegozio, righe[0]!.IDNegozio))
  return isOneShop && (righe.length === 1 || !righe.some(isPrenotabile))
}

function inMarkup(text: string): string {
  return decodeHTML(text).replace(/\r\n|\r|\n/g, '<br>')
}
