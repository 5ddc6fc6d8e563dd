// The profile of a merchant, who works for one shop.

import type { ValidationReason } from '../../../runtime'
import { Esercente as table } from '../../tables/accountTables'
import { Negozio } from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'
import { checkProfile, LOGIN_FIELDS, withLogin } from './profile'

export class Esercente extends dataClass(table, {
  memory: LOGIN_FIELDS,
  derived: { NomeNegozio: { type: 'vc', relation: 'Fk_Esercente_Negozio', column: 'Nome' } },
  // Joins the login and the shop, so one query fills the login fields and NomeNegozio.
  query: () => withLogin(table, { table: Negozio, by: 'IDNegozio', as: 'NomeNegozio' }),
}) {
  /**
   * A deleted profile isn't checked, so an incomplete one can still be removed. Email and Username
   * are required too, because checkProfile adds them.
   */
  override onValidate(reason: ValidationReason): void {
    if (reason === 'save' && !this.deleted) checkProfile(this, ['Nome', 'Cognome', 'IDNegozio', 'IDLingua'])
  }
}
