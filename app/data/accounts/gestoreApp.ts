// The profile of an app's manager, who works in the back office.

import type { ValidationReason } from '../../../runtime'
import { GestoreApp as table } from '../../tables/accountTables'
import { dataClass } from '../base/dataClass'
import { checkProfile, LOGIN_FIELDS, withLogin } from './profile'

export class GestoreApp extends dataClass(table, {
  memory: LOGIN_FIELDS,
  query: () => withLogin(table),
}) {
  override onValidate(reason: ValidationReason): void {
    if (reason === 'save' && !this.deleted) checkProfile(this, ['IDApp', 'IDLingua'])
  }
}
