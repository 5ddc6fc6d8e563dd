// The profile of an app's manager.

import * as tables from '../../DBVyk/accountTables'
import { dataClass } from '../dataClass'

export class GestoreApp extends dataClass(tables.GestoreApp) {}
