// PostgreSQL's way of writing SQL.

import type { Dialect } from '../dialect'
import { functionTable } from '../functions'
import { FUNCTIONS } from './functions'
import { KEYWORDS } from './keywords'
import { TYPEMAP } from './typemap'

export const POSTGRES: Dialect = {
  typemap: TYPEMAP,
  keywords: KEYWORDS,
  functions: functionTable(FUNCTIONS),
}
