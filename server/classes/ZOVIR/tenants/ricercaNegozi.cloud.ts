// The search of the shop lists. A text is looked for in a shop's name and tags, and in the names and tags of all that it
// sells.

import { asc, join, joinIfThere, op, source, subquery, tableOf, value } from '../../../runtime'
import type { Collection, QueryObject, QueryToken, Session } from '../../../runtime'
import * as catalogue from '../../DBVyk/catalogueTables'
import * as shops from '../../DBVyk/shopTables'
import { contiene, loadSelected, narrowed, select } from '../queries'
import { Negozio } from '../shops/negozio'
import { negozi } from '../shops/negozioQueries'

export interface Ricerca {
  readonly IDApp: string
  /** Of the names that are searched. A shop whose category has no title in it isn't found. */
  readonly IDLingua: string
  /** "%" and "_" stand for any text and any sign. */
  readonly testo: string
  readonly IDCategoria?: string | undefined
  /** Only shops that sell something now. */
  readonly vende: boolean
}

/** By name. */
export function cercaNegozi(
  session: Session,
  ricerca: Ricerca,
  page: Pick<QueryObject, 'top' | 'offset'> = {},
): Promise<Collection<Negozio>> {
  const { shop, query } = negozi()
  const where = [op('in', shop.Codice, subquery(trovati(ricerca)))]
  return loadSelected(
    session,
    Negozio,
    narrowed(query, { where, order: [asc(shop.Nome), asc(shop.Codice)], ...page }),
  )
}

/** The keys of the shops, as often as something of theirs fits. */
function trovati({ IDApp, IDLingua, testo, IDCategoria, vende }: Ricerca): QueryObject {
  const shop = source(shops.Negozio, 'S')
  const kind = source(shops.CategoriaNegozioLingua, 'K')
  const category = source(catalogue.CategoriaProdotto, 'C')
  const categoryText = source(catalogue.CategorieProdottoLingue, 'CT')
  const product = source(catalogue.Prodotto, 'P')
  const productText = source(catalogue.ProdottoLingua, 'PT')
  const isReadable = (language: QueryToken): QueryToken =>
    op('or', op('=', language, value(IDLingua)), op('is null', language))
  const searched = [shop.Nome, shop.jsnTags, categoryText.Descrizione, productText.Nome, product.jsnTags]
  return select({
    select: [shop.Codice],
    from: [
      tableOf(shop),
      join(kind, kind.IDCategoriaNegozio, shop.IDCategoria),
      joinIfThere(category, category.IDNegozio, shop.Codice),
      joinIfThere(categoryText, categoryText.IDCategoriaProdotto, category.Codice),
      joinIfThere(product, product.IDCategoriaProdotto, category.Codice),
      joinIfThere(productText, productText.IDProdotto, product.Codice),
    ],
    where: [
      op('=', shop.IDApp, value(IDApp)),
      op('=', shop.Attivo, value(true)),
      op('=', kind.IDLingua, value(IDLingua)),
      isReadable(categoryText.IDLingua),
      isReadable(productText.IDLingua),
      ...(vende ? [op('=', product.Attivo, value(true))] : []),
      ...(IDCategoria === undefined ? [] : [op('=', shop.IDCategoria, value(IDCategoria))]),
      ...contiene(testo, searched),
    ],
  })
}
