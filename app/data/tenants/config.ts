// Settings that all tenants share.

import * as tables from '../../tables/tenantTables'
import { dataClass } from '../base/dataClass'

export class Config extends dataClass(tables.Config) {}
