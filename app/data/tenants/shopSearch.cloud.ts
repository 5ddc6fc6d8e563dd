// Searches for shops. A text is looked for in the name and tags of a shop, and in the names and tags of its products.

import { asc, join, joinIfThere, op, source, subquery, tableOf, value } from '../../../runtime'
import type { Collection, QueryObject, QueryToken, Session } from '../../../runtime'
import * as catalogue from '../../tables/catalogueTables'
import * as shops from '../../tables/shopTables'
import { containing, loadSelected, narrowed, select } from '../base/queries'
import { Negozio } from '../shops/negozio'
import { shopsQuery } from '../shops/negozioQueries'

export interface ShopSearch {
  readonly IDApp: string
  /** The language of the names. A shop isn't found when its category has no title in that language. */
  readonly IDLingua: string
  /** "%" stands for any text, and "_" for any character. */
  readonly testo: string
  readonly IDCategoria?: string | undefined
  /** Only shops that sell something now. */
  readonly vende: boolean
}

/** The shops that fit, sorted by name. */
export function searchShops(
  session: Session,
  ricerca: ShopSearch,
  page: Pick<QueryObject, 'top' | 'offset'> = {},
): Promise<Collection<Negozio>> {
  const { IDApp, IDCategoria, testo } = ricerca
  const { shop, query } = shopsQuery()
  const sells = (text: string): QueryToken => op('in', shop.Codice, subquery(assortmentQuery(ricerca, text)))
  return loadSelected(
    session,
    Negozio,
    narrowed(query, {
      where: [
        op('=', shop.IDApp, value(IDApp)),
        op('=', shop.Attivo, value(true)),
        ...(IDCategoria === undefined ? [] : [op('=', shop.IDCategoria, value(IDCategoria))]),
        sells(''),
        // The shop's own name and tags are checked only once, and not again for each of its products.
        ...(testo ? [op('or', ...containing(testo, [shop.Nome, shop.jsnTags]), sells(testo))] : []),
      ],
      order: [asc(shop.Nome), asc(shop.Codice)],
      ...page,
    }),
  )
}

/** The keys of shops with a product that contains the text. A key can come several times. */
function assortmentQuery({ IDApp, IDLingua, vende }: ShopSearch, testo: string): QueryObject {
  const shop = source(shops.Negozio, 'S')
  const kind = source(shops.CategoriaNegozioLingua, 'K')
  const category = source(catalogue.CategoriaProdotto, 'C')
  const categoryText = source(catalogue.CategorieProdottoLingue, 'CT')
  const product = source(catalogue.Prodotto, 'P')
  const productText = source(catalogue.ProdottoLingua, 'PT')
  const isReadable = (language: QueryToken): QueryToken =>
    op('or', op('=', language, value(IDLingua)), op('is null', language))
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
      // The outer query asks for this, too. But here it spares the products of all other towns.
      op('=', shop.IDApp, value(IDApp)),
      op('=', kind.IDLingua, value(IDLingua)),
      isReadable(categoryText.IDLingua),
      isReadable(productText.IDLingua),
      ...(vende ? [op('=', product.Attivo, value(true))] : []),
      ...containing(testo, [categoryText.Descrizione, productText.Nome, product.jsnTags]),
    ],
  })
}
