// Who may have what of the tenants. Only the back office changes them.

import { cloudPart } from '../../../runtime'
import type { CloudPart } from '../../../runtime'
import { AppTesto } from './appTesto'
import { appl } from './appl.cloud'

export const tenantParts: readonly CloudPart[] = [appl, cloudPart(AppTesto, { load: 'everybody' })]
