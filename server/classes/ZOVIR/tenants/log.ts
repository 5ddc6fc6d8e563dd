// The app's own diary of what went wrong or is worth knowing.

import * as tables from '../../DBVyk/tenantTables'
import { dataClass } from '../dataClass'

export class Log extends dataClass(tables.LogTable) {}
