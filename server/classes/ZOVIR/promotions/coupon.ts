// Coupons, for everybody or for one customer.

import { as, join, joinIfThere, source } from '../../../runtime'
import { Utente } from '../../DBVyk/accountTables'
import * as tables from '../../DBVyk/promotionTables'
import { Negozio } from '../../DBVyk/shopTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'

export class Coupon extends dataClass(tables.Coupon) {}

export class CouponLingua extends dataClass(tables.CouponLingua) {}

export class VCoupon extends languageView(
  'ZOVIR.VCoupon',
  tables.Coupon,
  {
    texts: tables.CouponLingua,
    by: 'IDCoupon',
    show: ['Descrizione'],
  },
  {
    memory: {
      /** Of the customer for whom it is. */
      UsernameUte: { type: 'vc' },
      NomeNegozio: { type: 'vc' },
    },
    joins: ({ IDNegozio, IDUtente }) => {
      const shop = source(Negozio, 'N')
      const user = source(Utente, 'U')
      return {
        select: [as(user.Username, 'UsernameUte'), as(shop.Nome, 'NomeNegozio')],
        from: [join(shop, shop.Codice, IDNegozio), joinIfThere(user, user.Codice, IDUtente)],
      }
    },
  },
) {}
