// What the cloud does with coupons. A code is worth money, so visitors can't load coupons, and only get those that an
// operation answers.

import { asc, cloudPart, op, param, source, value } from '../../../runtime'
import type { Collection, Session } from '../../../runtime'
import { Negozio } from '../../tables/shopTables'
import { getCoupon } from '../../library/codes'
import { startOfDay } from '../../library/dates'
import { readCount } from '../../library/sent'
import { loadSelected, narrowed, pageOf } from '../base/queries'
import type { QueryPage } from '../base/queries'
import { Coupon, VCoupon } from './coupon'

export const vCoupon = cloudPart(VCoupon, {
  call: {
    getMyCoupon: {
      by: 'everybody',
      run: (session, most, offset) => getMyCoupon(session, pageOf(readCount(most), readCount(offset))),
    },
  },
})

const CODE_LENGTH = 10

/** Gives the coupon a code that no other coupon has. */
export async function setCodeCoupon(coupon: Coupon): Promise<void> {
  do coupon.CodeCoupon = getCoupon(CODE_LENGTH)
  while ((await Coupon.loadCollection(coupon.app, { CodeCoupon: coupon.CodeCoupon })).length > 0)
}

/** The coupons that anybody may use, and those for this visitor. */
function getMyCoupon(session: Session, page: QueryPage): Promise<Collection<VCoupon>> {
  const { master, query } = VCoupon.viewQuery()
  const today = param(startOfDay().toDate(), 'dt')
  const isForAll = op('is null', master.IDUtente)
  const { user } = session.visitor
  return loadSelected(
    session,
    VCoupon,
    narrowed(query, {
      where: [
        op('=', master.IDApp, value(session.appAttiva?.Codice)),
        // The view joins the shop under this name.
        op('=', source(Negozio, 'N').Attivo, value(true)),
        op('<=', master.ValiditaDal, today),
        op('>=', master.ValiditaAl, today),
        op('=', master.Visibile, value(true)),
        user ? op('or', isForAll, op('=', master.IDUtente, value(user))) : isForAll,
      ],
      order: [asc(master.ValiditaDal), asc(master.Codice)],
      ...page,
    }),
  )
}
