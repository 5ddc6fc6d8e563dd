// Coupons, for everybody or for one customer.

import { as, join, joinIfThere, readOnCloud, source, translatorOf } from '../../../runtime'
import type { ListOf, Validation, ValidationReason } from '../../../runtime'
import { Utente } from '../../tables/accountTables'
import * as tables from '../../tables/promotionTables'
import { Negozio } from '../../tables/shopTables'
import { vlDestinatarioCoupon, vlTipoUtilizzo } from '../../valueLists/app'
import { dataClass } from '../base/dataClass'
import { languageView } from '../base/languageView'
import { requireColumns } from '../base/required'

/**
 * The message below repeats this number as text, and the cloud generates codes with a length of
 * its own, also 10. Change them together.
 */
const LONGEST_CODE = 10
const CODICE_LUNGO = { t: 'Lunghezza massima 10 caratteri' }

export class Coupon extends dataClass(tables.Coupon) {}

export class CouponLingua extends dataClass(tables.CouponLingua) {}

/**
 * A coupon with its description in the reader's language. The two `memory` fields aren't columns
 * of the coupon: `joins` fills them from the customer and the shop.
 */
export class VCoupon extends languageView(
  'ZOVIR.VCoupon',
  tables.Coupon,
  {
    texts: tables.CouponLingua,
    by: 'IDCoupon',
    show: ['Descrizione'],
  },
  {
    defaults: { SpesaMinima: 0, TipoUtilizzo: vlTipoUtilizzo.Continuativo, Usato: false },
    memory: {
      /** The user name of the customer who may use it. */
      UsernameUte: { type: 'vc' },
      NomeNegozio: { type: 'vc' },
    },
    cloud: {
      /** The coupons that the visitor can use today in the shops of his town. */
      getMyCoupon: readOnCloud<[maxResults?: number, numOffset?: number], ListOf<VCoupon>>(),
    },
    // The name 'N' is also used by `getMyCoupon` on the cloud to ask for active shops, so renaming
    // it here breaks that query. The customer is joined only if there, because a coupon for
    // everybody has no `IDUtente`.
    joins: ({ IDNegozio, IDUtente }) => {
      const shop = source(Negozio, 'N')
      const user = source(Utente, 'U')
      return {
        select: [as(user.Username, 'UsernameUte'), as(shop.Nome, 'NomeNegozio')],
        from: [join(shop, shop.Codice, IDNegozio), joinIfThere(user, user.Codice, IDUtente)],
      }
    },
  },
) {
  override onValidate(reason: ValidationReason, { property }: Validation): void {
    // Another kind of recipient drops the customer chosen before. A key left behind would keep the
    // coupon reserved for him, since an empty `IDUtente` is what makes it valid for everybody.
    if (reason === 'change' && property === 'Destinatario')
      Object.assign(this, { IDUtente: null, UsernameUte: null })
    // A coupon that is being deleted needn't be complete.
    if (reason !== 'save' || this.deleted) return
    // No code counts as length 0 and passes. Ten characters pass too, eleven don't.
    if ((this.CodeCoupon ?? '').length > LONGEST_CODE)
      this.setError(translatorOf(this.app)(CODICE_LUNGO), 'CodeCoupon')
    requireColumns(this, ['Descrizione'], { t: 'Inserire una descrizione' })
    requireColumns(this, ['ValiditaDal'], { t: 'Inizio validità coupon' })
    requireColumns(this, ['ValiditaAl'], { t: 'Fine validità coupon' })
    // Only this kind of recipient needs a customer. For the others the field may stay empty.
    if (this.Destinatario === vlDestinatarioCoupon.Utente)
      requireColumns(this, ['IDUtente'], { t: 'Selezionare un utente' })
  }
}
