// The areas in which shops deliver: polygons of a shop, and polygons of a whole tenant.

import * as tables from '../../tables/shopTables'
import { dataClass } from '../base/dataClass'

export class ZonaConsegna extends dataClass(tables.ZonaConsegna) {}

export class ZoneConsegnaApp extends dataClass(tables.ZoneConsegnaApp) {}
