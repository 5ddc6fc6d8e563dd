// The profile of a customer.

import type { ValidationReason } from '../../../runtime'
import { Cliente as table } from '../../tables/accountTables'
import { vlTipoLogin } from '../../valueLists/app'
import { dataClass } from '../base/dataClass'
import { checkProfile, LOGIN_FIELDS, withLogin } from './profile'

const REQUIRED = ['Nome', 'Cognome', 'IDLingua']
/** These are only required of customers who sign in with a password. */
const ADDRESS = ['IndirizzoGeo', 'Indirizzo', 'Civico', 'Citta', 'PV', 'Cap']

export class Cliente extends dataClass(table, {
  memory: {
    ...LOGIN_FIELDS,
    /** The password, typed a second time. The screen compares the two. */
    PwdConf: { type: 'vc' },
    /** Points that a new customer gets at the start. */
    PuntiImport: { type: 'i' },
  },
  query: () => withLogin(table),
}) {
  override onValidate(reason: ValidationReason): void {
    if (reason !== 'save' || this.deleted) return
    const address = this.TipoLogin === vlTipoLogin.Standard ? ADDRESS : []
    checkProfile(this, [...REQUIRED, ...address, ...(this.inserted ? ['Pwd'] : [])])
  }
}
