// The profile of an app's manager, who works in the back office.

import type { ValidationReason } from '../../../runtime'
import { GestoreApp as table } from '../../DBVyk/accountTables'
import { dataClass } from '../dataClass'
import { checkProfile, LOGIN_FIELDS, withLogin } from './profile'

export class GestoreApp extends dataClass(table, {
  memory: LOGIN_FIELDS,
  query: () => withLogin(table),
}) {
  override onValidate(reason: ValidationReason): void {
    if (reason === 'save' && !this.deleted) checkProfile(this, ['IDApp', 'IDLingua'])
  }
}
