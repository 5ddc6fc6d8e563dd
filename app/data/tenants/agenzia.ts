// An agency. It has shops in several towns, and one app for all of them.

import { Agenzia as table } from '../../tables/tenantTables'
import { dataClass } from '../base/dataClass'

export class Agenzia extends dataClass(table, {}) {}
