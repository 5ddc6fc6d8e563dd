// Coupons, for everybody or for one customer.

import * as tables from '../../DBVyk/promotionTables'
import { dataClass } from '../dataClass'
import { languageView } from '../languageView'

export class Coupon extends dataClass(tables.Coupon) {}

export class CouponLingua extends dataClass(tables.CouponLingua) {}

export class VCoupon extends languageView('ZOVIR.VCoupon', tables.Coupon, {
  texts: tables.CouponLingua,
  by: 'IDCoupon',
  show: ['Descrizione'],
}) {}
