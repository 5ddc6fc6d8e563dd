// Who may have what of the tenants. Only the back office changes them.

import { cloudPart } from '../../../runtime'
import type { CloudPart } from '../../../runtime'
import { AppTesto } from './appTesto'
import { Appl } from './appl'

export const tenantParts: readonly CloudPart[] = [
  cloudPart(Appl, { load: 'everybody' }),
  cloudPart(AppTesto, { load: 'everybody' }),
]
