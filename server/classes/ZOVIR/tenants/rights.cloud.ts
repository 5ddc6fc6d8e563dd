// Who may have what of the tenants. Only the back office changes them.

import type { CloudPart } from '../../../runtime'
import { appl, appTesto } from './appl.cloud'
import { log } from './scriviLog.cloud'

export const tenantParts: readonly CloudPart[] = [appl, log, appTesto]
