// What a tenant's app lists for its customers: languages, categories of shops, and what a shop sells.

import { asc, columnsIn, join, op, source, subquery, tableOf, value } from '../../../runtime'
import type { Collection, QueryToken, Session } from '../../../runtime'
import { Prodotto } from '../../tables/catalogueTables'
import { Negozio } from '../../tables/shopTables'
import * as tables from '../../tables/tenantTables'
import { VCategoriaProdotto } from '../catalogue/categoriaProdotto'
import { isOffered } from '../catalogue/onSale.cloud'
import type { Offering } from '../catalogue/onSale.cloud'
import { VProdotto } from '../catalogue/vProdotto'
import { containing, loadSelected, narrowed, select } from '../base/queries'
import type { QueryPage } from '../base/queries'
import { VCategoriaNegozio } from '../shops/categoriaNegozio'
import { Lingua } from './lingua'

/**
 * Builds the lists that customers browse: the languages of an app, the categories of shops, the
 * product categories of shops, and the products of a category. Each function narrows a query by
 * its conditions, sorts it and loads the result as a collection. Where texts are translated, the
 * query comes from the view of the class for the language asked for. The last sort key is always
 * `Codice`, so that records with equal names keep a fixed order.
 */
export function languagesOfApp(session: Session, IDApp: string): Promise<Collection<Lingua>> {
  const language = source(tables.Lingua, 'L')
  const offered = source(tables.AppLingua, 'O')
  // The join gives a language once for each active link. `addLanguage` keeps to one link for an
  // app and a language, so none is repeated.
  return loadSelected(
    session,
    Lingua,
    select({
      select: columnsIn(language),
      from: [tableOf(language), join(offered, offered.IDLingua, language.Codice)],
      where: [op('=', offered.IDApp, value(IDApp)), op('=', offered.Attivo, value(true))],
      order: [asc(language.Descrizione), asc(language.Codice)],
    }),
  )
}

/** All categories, even those without shops. */
export function shopCategoriesOf(
  session: Session,
  IDApp: string,
  IDLingua: string,
): Promise<Collection<VCategoriaNegozio>> {
  return categoriesWhere(session, IDLingua, ({ IDApp: app }) => op('=', app, value(IDApp)))
}

/** The categories of an agency's shops, in whatever app these are. */
export function categoriesOfAgency(
  session: Session,
  IDAgenzia: string,
  IDLingua: string,
): Promise<Collection<VCategoriaNegozio>> {
  const shop = source(Negozio, 'N')
  const ofAgency = select({
    select: [shop.IDCategoria],
    from: [tableOf(shop)],
    where: [op('=', shop.IDAgenzia, value(IDAgenzia))],
  })
  // A subquery and not a join, because an agency with ten shops in one category must get that
  // category once.
  return categoriesWhere(session, IDLingua, ({ Codice }) => op('in', Codice, subquery(ofAgency)))
}

/**
 * The caller's condition is built on `master`, the view's own source, so that it applies to the
 * same rows that the view joins with their titles.
 */
function categoriesWhere(
  session: Session,
  IDLingua: string,
  which: (category: { readonly Codice: QueryToken; readonly IDApp: QueryToken }) => QueryToken,
): Promise<Collection<VCategoriaNegozio>> {
  const { master, text, query } = VCategoriaNegozio.viewQuery(IDLingua)
  return loadSelected(
    session,
    VCategoriaNegozio,
    narrowed(query, { where: [which(master)], order: [asc(text.Titolo), asc(master.Codice)] }),
  )
}

/** The active categories of these shops that have such products. */
export function productCategories(
  session: Session,
  negozi: readonly string[],
  IDLingua: string,
  offering: Offering,
): Promise<Collection<VCategoriaProdotto>> {
  const { master, text, query } = VCategoriaProdotto.viewQuery(IDLingua)
  const product = source(Prodotto, 'P')
  // Gives the category of each product on offer, with repeats, which do no harm inside "in". A
  // category without such products is left out of the list.
  const filled = select({
    select: [product.IDCategoriaProdotto],
    from: [tableOf(product)],
    where: isOffered(product, offering),
  })
  // The subquery looks at the products of all shops. It is the condition on `IDNegozio` that keeps
  // to the shops asked for.
  return loadSelected(
    session,
    VCategoriaProdotto,
    narrowed(query, {
      where: [
        op('in', master.IDNegozio, value(negozi)),
        op('=', master.Attivo, value(true)),
        op('in', master.Codice, subquery(filled)),
      ],
      order: [asc(text.Descrizione), asc(master.Codice)],
    }),
  )
}

/**
 * Products in the order that the shop has chosen. `name`: a text that their names must contain, in which "%" stands for
 * any text and "_" for any character.
 */
export function productsOf(
  session: Session,
  IDCategoriaProdotto: string,
  IDLingua: string,
  name: string,
  offering: Offering,
  page: QueryPage,
): Promise<Collection<VProdotto>> {
  // The conditions of the offering go directly on the view's `master` here, since the products
  // themselves are listed. `productCategories` needs a source of its own for them.
  const { master, text, query } = VProdotto.viewQuery(IDLingua)
  // Products with the same position are sorted by name, and then by code. Without a fixed order
  // among equals, a product could come on two pages or on none.
  return loadSelected(
    session,
    VProdotto,
    narrowed(query, {
      where: [
        op('=', master.IDCategoriaProdotto, value(IDCategoriaProdotto)),
        ...containing(name, [text.Nome]),
        ...isOffered(master, offering),
      ],
      order: [asc(master.Posizione), asc(text.Nome), asc(master.Codice)],
      ...page,
    }),
  )
}
