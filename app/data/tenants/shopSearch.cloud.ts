// Searches for shops. A text is looked for in the name and tags of a shop, and in the names and tags of its products.

import { asc, joinIfThere, op, source, subquery, tableOf, value } from '../../../runtime'
import type { Collection, QueryObject, QueryToken, Session, Source } from '../../../runtime'
import * as catalogue from '../../tables/catalogueTables'
import * as shops from '../../tables/shopTables'
import { containing, loadSelected, narrowed, select } from '../base/queries'
import type { QueryPage } from '../base/queries'
import { Negozio } from '../shops/negozio'
import { shopsQuery } from '../shops/negozioQueries'

export interface ShopList {
  readonly IDApp: string
  readonly IDCategoria?: string | undefined
  /** A text that the shop's name contains, as it stands. */
  readonly nome?: string
}

export interface ShopSearch extends ShopList {
  /** The language of the names. A shop isn't found when its category has no title in that language. */
  readonly IDLingua: string
  /** "%" stands for any text, and "_" for any character. */
  readonly testo: string
  /** Only shops that sell something now. */
  readonly vende: boolean
}

/** The active shops, sorted by name. */
export function loadShops(
  session: Session,
  { IDApp, IDCategoria, nome = '' }: ShopList,
  page: QueryPage,
  condition?: (shop: Source<typeof shops.Negozio>) => QueryToken[],
): Promise<Collection<Negozio>> {
  const { shop, query } = shopsQuery()
  const literal = nome.replace(/[\\%_]/g, '\\$&')
  return loadSelected(
    session,
    Negozio,
    narrowed(query, {
      where: [
        op('=', shop.IDApp, value(IDApp)),
        op('=', shop.Attivo, value(true)),
        ...(IDCategoria === undefined ? [] : [op('=', shop.IDCategoria, value(IDCategoria))]),
        ...containing(literal, [shop.Nome]),
        ...(condition?.(shop) ?? []),
      ],
      order: [asc(shop.Nome), asc(shop.Codice)],
      ...page,
    }),
  )
}

/** Those that fit. */
export function searchShops(
  session: Session,
  search: ShopSearch,
  page: QueryPage = {},
): Promise<Collection<Negozio>> {
  const { testo, IDLingua } = search
  return loadShops(session, search, page, (shop) => {
    const isTitled = op('in', shop.IDCategoria, subquery(titledKinds(IDLingua)))
    const sells = (text: string): QueryToken => op('in', shop.Codice, subquery(assortmentQuery(search, text)))
    // The shop's own name and tags are checked only once, and not again for each of its products.
    const fits = op('or', ...containing(testo, [shop.Nome, shop.jsnTags]), sells(testo))
    return [isTitled, sells(''), ...(testo ? [fits] : [])]
  })
}

/** The kinds of shops that have a title in this language. */
function titledKinds(IDLingua: string): QueryObject {
  const title = source(shops.CategoriaNegozioLingua, 'K')
  return select({
    select: [title.IDCategoriaNegozio],
    from: [tableOf(title)],
    where: [op('=', title.IDLingua, value(IDLingua))],
  })
}

/** The keys of shops with a product that contains the text. A key can come several times. */
function assortmentQuery({ IDApp, IDLingua, vende }: ShopSearch, testo: string): QueryObject {
  const shop = source(shops.Negozio, 'S')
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
      joinIfThere(category, category.IDNegozio, shop.Codice),
      joinIfThere(categoryText, categoryText.IDCategoriaProdotto, category.Codice),
      joinIfThere(product, product.IDCategoriaProdotto, category.Codice),
      joinIfThere(productText, productText.IDProdotto, product.Codice),
    ],
    where: [
      // The outer query asks for this, too. But here it spares the products of all other towns.
      op('=', shop.IDApp, value(IDApp)),
      isReadable(categoryText.IDLingua),
      isReadable(productText.IDLingua),
      ...(vende ? [op('=', product.Attivo, value(true))] : []),
      ...containing(testo, [categoryText.Descrizione, productText.Nome, product.jsnTags]),
    ],
  })
}
