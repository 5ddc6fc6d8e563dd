// Delivery fees in tiers: by the value of the order, and by the way to the customer.

import * as tables from '../../DBVyk/shopTables'
import { dataClass } from '../dataClass'

export class Scaglione extends dataClass(tables.Scaglione) {}

export class ScaglioneDistanza extends dataClass(tables.ScaglioneDistanza) {}
