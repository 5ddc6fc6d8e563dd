// Whether shops are open, when they deliver next, and how. One call answers this for a whole list of shops.

import { plainText } from '../../../common/texts'
import { as, asc, columnsIn, fn, join, op, source, tableOf, translatorOf, value } from '../../../runtime'
import type { QueryToken, Session } from '../../../runtime'
import { CategoriaProdotto, Prodotto } from '../../tables/catalogueTables'
import * as tables from '../../tables/shopTables'
import { dbVyk } from '../../tables/dbVyk'
import { formatData, ISO_DAY } from '../../library/dates'
import type { DateValue } from '../../library/dates'
import { vlTipoAssemblato } from '../../valueLists/app'
import { loadSelected, select } from '../base/queries'
import { openingAt } from './opening'
import type { Opening, ProductCounts, Modules } from './opening'
import { ChiusuraNegozio } from './chiusuraNegozio'
import { firstBands } from './servedBands.cloud'
import type { NegozioTipoConsegna } from './negozioTipoConsegna'
import type { StatoNegozio } from './negozio'

/**
 * Must name the same columns as the query in deliveryKinds, whose rows are cast to this type
 * unchecked.
 */
type DeliveryKind = Pick<
  NegozioTipoConsegna,
  'IDNegozio' | 'TipoConsegna' | 'TxtCostoMinimo' | 'ConsegnaGratuita'
>

/**
 * Stands in for a shop that has no row among the counts, such as one without active products.
 */
const NO_PRODUCTS: ProductCounts = { nProd: 0, nProdPren: 0, nProdNonPren: 0, nProdWhatsapp: 0 }

/** `codici`: the keys in capitals. Each gets an answer, even if there is no such shop. */
export async function statesOfShops(
  session: Session,
  codici: readonly string[],
): Promise<ReadonlyMap<string, StatoNegozio>> {
  // Without shops there is nothing to ask, so no query is sent with an empty list.
  if (codici.length === 0) return new Map()
  // Neither read needs the other's result, so they run together. If one fails, the whole call
  // fails and no partial states are returned.
  const [openings, kinds] = await Promise.all([
    openingsOf(session, codici, session.appAttiva ?? NO_MODULES),
    deliveryKinds(session, codici),
  ])
  // Grouping keeps the order of the rows, so the kinds of each shop stay sorted by TipoConsegna.
  const kindsOf = byShop(kinds)
  return new Map(
    codici.map((codice) => {
      // Leaves out IDNegozio, which served only for grouping. A shop without active kinds gets an
      // empty list.
      const TipiConsegna = (kindsOf.get(codice) ?? []).map(
        ({ TipoConsegna, TxtCostoMinimo, ConsegnaGratuita }) => ({
          TipoConsegna,
          TxtCostoMinimo,
          ConsegnaGratuita,
        }),
      )
      // The `!` holds because openingsOf makes an entry for each key of the same list. It would
      // break if openingsOf began to skip shops.
      return [codice, { ...openings.get(codice)!, TipiConsegna }]
    }),
  )
}

/**
 * For a session without an active app: both modules count as switched off.
 */
const NO_MODULES: Modules = { MdlChiusura: false, MdlOrarioPreordina: false }

export async function openingsOf(
  session: Session,
  codici: readonly string[],
  modules: Modules,
): Promise<ReadonlyMap<string, Opening>> {
  // Closures, bands and openings share this one instant. If each read the clock itself, a call
  // around midnight could combine the closures of one day with the bands of the next.
  const now = Date.now()
  const [closures, bands, products] = await Promise.all([
    closuresOf(session, codici, now),
    firstBands(session, codici, now),
    countProducts(session, codici),
  ])
  const reader = { translate: translatorOf(session), language: session.langCode ?? 'it' }
  // Modules, instant and reader are the same for the whole list, so they are bound once, and the
  // resulting function is applied to the data of one shop after another.
  const openingOf = openingAt(modules, now, reader)
  const [closuresOfShop, bandsOfShop] = [byShop(closures), byShop(bands)]
  // Goes through the keys asked for, not through the rows found, so a shop without any rows is
  // answered too. The lookups compare strings exactly, so a key in another case than IDNegozio
  // would find nothing and look like a shop without data.
  return new Map(
    codici.map((codice) => {
      const data = {
        closures: closuresOfShop.get(codice) ?? [],
        bands: bandsOfShop.get(codice) ?? [],
        products: products.get(codice) ?? NO_PRODUCTS,
      }
      return [codice, openingOf(data)]
    }),
  )
}

/** Those that aren't over. */
function closuresOf(
  session: Session,
  codici: readonly string[],
  now: DateValue,
): Promise<Iterable<ChiusuraNegozio>> {
  const closure = source(tables.ChiusuraNegozio)
  // DataAl is compared with the day of `now`, without its time, so a closure that ends today is
  // still read. DataDal isn't restricted, so closures that have yet to begin are read as well.
  return loadSelected(
    session,
    ChiusuraNegozio,
    select({
      select: columnsIn(closure),
      from: [tableOf(closure)],
      where: [
        op('in', closure.IDNegozio, value(codici)),
        op('=', closure.Attivo, value(true)),
        op('>=', closure.DataAl, value(formatData(now, ISO_DAY))),
      ],
    }),
  )
}

/** The kinds of delivery that customers can choose. */
async function deliveryKinds(session: Session, codici: readonly string[]): Promise<readonly DeliveryKind[]> {
  const kind = source(tables.NegozioTipoConsegna)
  const kinds = await dbVyk(session).rows({
    select: [kind.IDNegozio, kind.TipoConsegna, kind.TxtCostoMinimo, kind.ConsegnaGratuita],
    from: [tableOf(kind)],
    where: [op('in', kind.IDNegozio, value(codici)), op('=', kind.Attivo, value(true))],
    order: [asc(kind.TipoConsegna)],
  })
  return kinds as readonly DeliveryKind[]
}

/** By the keys of the shops. */
export function byShop<T extends { readonly IDNegozio: string | null }>(
  items: Iterable<T>,
): Map<string, T[]> {
  const shops = new Map<string, T[]>()
  for (const item of items) {
    // The `!` only satisfies the type: items with a null key would gather in a group of their own,
    // which no lookup by a shop's key reaches.
    const known = shops.get(item.IDNegozio!)
    if (known) known.push(item)
    else shops.set(item.IDNegozio!, [item])
  }
  return shops
}

async function countProducts(
  session: Session,
  codici: readonly string[],
): Promise<ReadonlyMap<string, ProductCounts>> {
  const product = source(Prodotto, 'P')
  const category = source(CategoriaProdotto, 'C')
  const { Prenotabile } = vlTipoAssemblato
  const isFalse = op('=', product.Assemblato, value(false))
  // Adds 1 for each row that meets the condition and 0 for the others: if two of five products
  // match, the sum is 2.
  const countIf = (condition: QueryToken): QueryToken => fn('sum', fn('if', condition, value(1), value(0)))
  // A product counts only if its category is active too. The counts for bookable and other
  // products can overlap: one of type Prenotabile with a false Assemblato is in both, so their sum
  // may exceed nProd.
  const counts = await dbVyk(session).rows({
    select: [
      product.IDNegozio,
      as(fn('count', product.Codice), 'nProd'),
      as(countIf(op('=', product.Tipo, value(Prenotabile))), 'nProdPren'),
      as(countIf(op('or', isFalse, op('<>', product.Tipo, value(Prenotabile)))), 'nProdNonPren'),
      as(countIf(op('=', product.Whatsapp, value(true))), 'nProdWhatsapp'),
    ],
    from: [tableOf(product), join(category, category.Codice, product.IDCategoriaProdotto)],
    where: [
      op('in', product.IDNegozio, value(codici)),
      op('=', product.Attivo, value(true)),
      op('=', category.Attivo, value(true)),
    ],
  })
  // Counts and sums can arrive from a database as text, so they are made numbers before anything
  // compares them.
  return new Map(
    counts.map(({ IDNegozio, nProd, nProdPren, nProdNonPren, nProdWhatsapp }) => [
      plainText(IDNegozio),
      {
        nProd: Number(nProd),
        nProdPren: Number(nProdPren),
        nProdNonPren: Number(nProdNonPren),
        nProdWhatsapp: Number(nProdWhatsapp),
      },
    ]),
  )
}
