// The profile of an agency's sub-agent, who works in the back office.

import type { ValidationReason } from '../../../runtime'
import { SubAgente as table } from '../../tables/accountTables'
import { Agenzia } from '../../tables/tenantTables'
import { dataClass } from '../base/dataClass'
import { checkProfile, LOGIN_FIELDS, withLogin } from './profile'

export class SubAgente extends dataClass(table, {
  memory: LOGIN_FIELDS,
  derived: { NomeAgenzia: { type: 'vc', relation: 'Fk_SubAgente_Agenzia', column: 'Nome' } },
  // NomeAgenzia is derived: the join over IDAgenzia delivers it, so both declarations have to use
  // the same name.
  query: () => withLogin(table, { table: Agenzia, by: 'IDAgenzia', as: 'NomeAgenzia' }),
}) {
  override onValidate(reason: ValidationReason): void {
    // A row that is being deleted skips the check, so an incomplete profile can still be removed.
    if (reason === 'save' && !this.deleted) checkProfile(this, ['IDLingua'])
  }
}
