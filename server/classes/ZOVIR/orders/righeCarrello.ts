// What the lines of a cart cost and say. The phone shows it at once, and the cloud stores its own answer.

import type { Translate } from '../../library/translation'
import { toCents, toEuro } from '../../library/money'
import { decodeHTML } from '../../library/texts'
import { vlTipoAssemblato } from '../../valueLists/app'
import {
  descriviOpzioni,
  mostraPrezziOpzioni,
  prezzoUnitario,
  prezzoVarianti,
} from '../catalogue/prezzoProdotto'
import type { OpzioneDescritta, Prodotto } from '../catalogue/prezzoProdotto'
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

/** Describes the product in the line, and prices it. */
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

/** After each change of the quantity. */
export function calcolaRiga(riga: Pick<Carrello, 'Prezzo' | 'Quantita' | 'Totale'>): void {
  riga.Totale = toEuro(toCents(riga.Prezzo) * (riga.Quantita ?? 0))
}

/** Why the line can't be stored; empty when it can. */
export function erroreRiga({ DescOpzioni }: Carrello, translate: Translate): string {
  const isLong = (DescOpzioni ?? '').length > LONGEST_DESCRIPTION
  return isLong ? translate(TESTO_LUNGO, { n: LONGEST_DESCRIPTION }) : ''
}

/** Nothing else can be in a cart with it. */
export function isPrenotabile({ TipoProdotto }: { readonly TipoProdotto: string | null }): boolean {
  return TipoProdotto === vlTipoAssemblato.Prenotabile
}

function inMarkup(text: string): string {
  return decodeHTML(text).replace(/\r\n|\r|\n/g, '<br>')
}
