// The areas in which shops deliver: polygons of a shop, and polygons of a whole tenant.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'
import { MARK } from '../base/mark'

export class ZonaConsegna extends dataClass(tables.ZonaConsegna, { memory: MARK }) {}

export class ZoneConsegnaApp extends dataClass(tables.ZoneConsegnaApp, { memory: MARK }) {}
