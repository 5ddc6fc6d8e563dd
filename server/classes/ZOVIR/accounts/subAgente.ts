// The profile of an agency's sub-agent.

import * as tables from '../../DBVyk/accountTables'
import { dataClass } from '../dataClass'

export class SubAgente extends dataClass(tables.SubAgente) {}
