// A device that push messages reach.

import * as tables from '../../tables/accountTables'
import { dataClass } from '../base/dataClass'

export class Dispositivo extends dataClass(tables.Dispositivo, {
  derived: { UsernameUtente: { type: 'vc', relation: 'Fk_Dispositivo_Utente', column: 'Username' } },
}) {}
