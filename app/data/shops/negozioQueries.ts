// Queries for collections of a shop that need more than its key.

import {
  as,
  asc,
  clientRef,
  columnsIn,
  desc,
  join,
  joinIfThere,
  op,
  source,
  tableOf,
  value,
} from '../../../runtime'
import type { QueryObject, Source } from '../../../runtime'
import * as shops from '../../tables/shopTables'
import { Agenzia } from '../../tables/tenantTables'
import { VCategoriaProdotto } from '../catalogue/categoriaProdotto'
import { VCoupon } from '../promotions/coupon'
import { narrowed, ofParent, select } from '../base/queries'

/** All shops. Lists add their own conditions and order. */
export function shopsQuery(): { readonly shop: Source<typeof shops.Negozio>; readonly query: QueryObject } {
  const shop = source(shops.Negozio, 'N')
  const agency = source(Agenzia, 'A')
  const query = select({
    select: [...columnsIn(shop), as(agency.Nome, 'NomeAgenzia')],
    from: [tableOf(shop), joinIfThere(agency, agency.Codice, shop.IDAgenzia)],
  })
  return { shop, query }
}

/** The tiers for the value of an order. */
export function amountTiers(): QueryObject {
  return tiers(source(shops.Scaglione, 'S'))
}

/** The tiers for the distance to the customer. */
export function distanceTiers(): QueryObject {
  return tiers(source(shops.ScaglioneDistanza, 'S'))
}

/** The tiers, each with the state of its kind of delivery. */
function tiers(tier: Source<typeof shops.Scaglione> | Source<typeof shops.ScaglioneDistanza>): QueryObject {
  const kind = source(shops.NegozioTipoConsegna, 'T')
  return select({
    select: [...columnsIn(tier), kind.Attivo],
    from: [tableOf(tier), join(kind, kind.Codice, tier.IDNegozioTipoConsegna)],
    where: [ofParent(tier.IDNegozio)],
  })
}

export function translatedCategories(): QueryObject {
  const { master, text, query } = VCategoriaProdotto.viewQuery()
  return narrowed(query, {
    where: [ofParent(master.IDNegozio)],
    order: [desc(master.Attivo), asc(text.Descrizione)],
  })
}

export function translatedCoupons(): QueryObject {
  const { master, query } = VCoupon.viewQuery()
  return narrowed(query, { where: [ofParent(master.IDNegozio)], order: [asc(master.ValiditaDal)] })
}

export function openClosures(): QueryObject {
  const closure = source(shops.ChiusuraNegozio)
  return select({
    select: columnsIn(closure),
    from: [tableOf(closure)],
    where: [
      op('=', closure.Attivo, value(true)),
      // The query is made once for all shops, so the day is read from the shop whose closures are loaded.
      op('>=', closure.DataAl, clientRef('this.parent.today')),
      ofParent(closure.IDNegozio),
    ],
  })
}
