// Settings that all tenants share.

import * as tables from '../../DBVyk/tenantTables'
import { dataClass } from '../dataClass'

export class Config extends dataClass(tables.Config) {}
