// Who may have what of the tenants. Only the back office changes them.

import { cloudPart } from '../../../runtime'
import type { CloudPart } from '../../../runtime'
import { AppTesto } from './appTesto'
import { appl } from './appl.cloud'
import { log } from './scriviLog.cloud'

export const tenantParts: readonly CloudPart[] = [appl, log, cloudPart(AppTesto, { load: 'everybody' })]
