// The collections of a shop that are more than its children.

import { as, asc, columnsIn, desc, fn, join, joinIfThere, op, source, tableOf, value } from '../../../runtime'
import type { QueryObject, Source } from '../../../runtime'
import * as accounts from '../../DBVyk/accountTables'
import * as catalogue from '../../DBVyk/catalogueTables'
import * as promotions from '../../DBVyk/promotionTables'
import * as shops from '../../DBVyk/shopTables'
import * as tenants from '../../DBVyk/tenantTables'
import { inUserLanguage, ofParent, select } from '../queries'

export function testoInLingua(): QueryObject {
  const text = source(shops.NegozioLingua)
  return select({
    select: columnsIn(text),
    from: [tableOf(text)],
    where: [ofParent(text.IDNegozio), inUserLanguage(text)],
  })
}

/** Delivery fees by the value of an order. */
export function scaglioni(): QueryObject {
  return tiers(source(shops.Scaglione, 'S'))
}

/** Delivery fees by the way to the customer. */
export function scaglioniDistanza(): QueryObject {
  return tiers(source(shops.ScaglioneDistanza, 'S'))
}

/** With the switch of the delivery type that each tier belongs to. */
function tiers(tier: Source<typeof shops.Scaglione> | Source<typeof shops.ScaglioneDistanza>): QueryObject {
  const kind = source(shops.NegozioTipoConsegna, 'T')
  return select({
    select: [...columnsIn(tier), kind.Attivo],
    from: [tableOf(tier), join(kind, kind.Codice, tier.IDNegozioTipoConsegna)],
    where: [ofParent(tier.IDNegozio)],
  })
}

export function categorieInLingua(): QueryObject {
  const category = source(catalogue.CategoriaProdotto, 'C')
  const text = source(catalogue.CategorieProdottoLingue, 'L')
  const icon = source(tenants.Icona, 'I')
  return select({
    select: [...columnsIn(category), text.IDLingua, text.Descrizione, icon.Filename],
    from: [
      tableOf(category),
      join(text, text.IDCategoriaProdotto, category.Codice),
      joinIfThere(icon, category.IDIcona, icon.Codice),
    ],
    where: [ofParent(category.IDNegozio), inUserLanguage(text)],
    order: [desc(category.Attivo), asc(text.Descrizione)],
  })
}

export function couponInLingua(): QueryObject {
  const coupon = source(promotions.Coupon, 'C')
  const text = source(promotions.CouponLingua, 'L')
  const shop = source(shops.Negozio, 'N')
  const user = source(accounts.Utente, 'U')
  return select({
    select: [
      ...columnsIn(coupon),
      text.Descrizione,
      text.IDLingua,
      as(user.Username, 'UsernameUte'),
      as(shop.Nome, 'NomeNegozio'),
    ],
    from: [
      tableOf(coupon),
      join(text, text.IDCoupon, coupon.Codice),
      join(shop, shop.Codice, coupon.IDNegozio),
      joinIfThere(user, coupon.IDUtente, user.Codice),
    ],
    where: [inUserLanguage(text), ofParent(coupon.IDNegozio)],
    order: [asc(coupon.ValiditaDal)],
  })
}

export function chiusureAttive(): QueryObject {
  const closure = source(shops.ChiusuraNegozio)
  return select({
    select: columnsIn(closure),
    from: [tableOf(closure)],
    where: [
      op('=', closure.Attivo, value(true)),
      op('>=', closure.DataAl, fn('today')),
      ofParent(closure.IDNegozio),
    ],
  })
}
