// Whether shops are open, when they deliver next, and how. One call answers this for a whole list of shops.

import { as, asc, columnsIn, fn, join, op, source, tableOf, value } from '../../../runtime'
import type { QueryToken, Session } from '../../../runtime'
import { CategoriaProdotto, Prodotto } from '../../tables/catalogueTables'
import * as tables from '../../tables/shopTables'
import { dbVyk } from '../../tables/dbVyk'
import { translatorOf } from '../../library/translation'
import { vlTipoAssemblato } from '../../valueLists/app'
import { loadSelected, select } from '../base/queries'
import { openingOf } from './opening'
import type { Opening, ProductCounts, Modules } from './opening'
import { ChiusuraNegozio } from './chiusuraNegozio'
import { bandsOfShops } from './servedBands.cloud'
import { NegozioTipoConsegna } from './negozioTipoConsegna'
import type { StatoNegozio } from './negozio'

const NO_PRODUCTS: ProductCounts = { nProd: 0, nProdPren: 0, nProdNonPren: 0, nProdWhatsapp: 0 }

/** `codici`: the keys in capitals. Each gets an answer, even if there is no such shop. */
export async function statesOfShops(
  session: Session,
  codici: readonly string[],
): Promise<ReadonlyMap<string, StatoNegozio>> {
  if (codici.length === 0) return new Map()
  const [openings, kinds] = await Promise.all([
    openingsOf(session, codici, session.appAttiva ?? NO_MODULES),
    deliveryKinds(session, codici),
  ])
  return new Map(
    codici.map((codice) => {
      const TipiConsegna = [...kinds]
        .filter(({ IDNegozio }) => IDNegozio === codice)
        .map(({ TipoConsegna, TxtCostoMinimo, ConsegnaGratuita }) => ({
          TipoConsegna,
          TxtCostoMinimo,
          ConsegnaGratuita,
        }))
      return [codice, { ...openings.get(codice)!, TipiConsegna }]
    }),
  )
}

const NO_MODULES: Modules = { MdlChiusura: false, MdlOrarioPreordina: false }

export async function openingsOf(
  session: Session,
  codici: readonly string[],
  modules: Modules,
): Promise<ReadonlyMap<string, Opening>> {
  const [closures, bands, products] = await Promise.all([
    closuresOf(session, codici),
    bandsOfShops(session, codici),
    countProducts(session, codici),
  ])
  const now = Date.now()
  const reader = { translate: translatorOf(session), language: session.langCode ?? 'it' }
  return new Map(
    codici.map((Codice) => {
      const data = {
        closures: [...closures].filter(({ IDNegozio }) => IDNegozio === Codice),
        bands: bands.get(Codice) ?? [],
        products: products.get(Codice) ?? NO_PRODUCTS,
      }
      return [Codice, openingOf(data, modules, now, reader)]
    }),
  )
}

function closuresOf(session: Session, codici: readonly string[]): Promise<Iterable<ChiusuraNegozio>> {
  const closure = source(tables.ChiusuraNegozio)
  return loadSelected(
    session,
    ChiusuraNegozio,
    select({
      select: columnsIn(closure),
      from: [tableOf(closure)],
      where: [op('in', closure.IDNegozio, value(codici)), op('=', closure.Attivo, value(true))],
    }),
  )
}

/** The kinds of delivery that customers can choose. */
function deliveryKinds(session: Session, codici: readonly string[]): Promise<Iterable<NegozioTipoConsegna>> {
  const kind = source(tables.NegozioTipoConsegna)
  return loadSelected(
    session,
    NegozioTipoConsegna,
    select({
      select: columnsIn(kind),
      from: [tableOf(kind)],
      where: [op('in', kind.IDNegozio, value(codici)), op('=', kind.Attivo, value(true))],
      order: [asc(kind.TipoConsegna)],
    }),
  )
}

async function countProducts(
  session: Session,
  codici: readonly string[],
): Promise<ReadonlyMap<string, ProductCounts>> {
  const product = source(Prodotto, 'P')
  const category = source(CategoriaProdotto, 'C')
  const { Prenotabile } = vlTipoAssemblato
  const isFalse = op('=', product.Assemblato, value(false))
  const countIf = (condition: QueryToken): QueryToken => fn('sum', fn('if', condition, value(1), value(0)))
  const counts = await dbVyk(session).query({
    qry: select({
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
    }),
  })
  return new Map(
    Array.from(counts, (row) => {
      const count = (name: keyof ProductCounts): number => Number(row.getColumn(name))
      return [
        String(row.getColumn('IDNegozio')).toUpperCase(),
        {
          nProd: count('nProd'),
          nProdPren: count('nProdPren'),
          nProdNonPren: count('nProdNonPren'),
          nProdWhatsapp: count('nProdWhatsapp'),
        },
      ]
    }),
  )
}
