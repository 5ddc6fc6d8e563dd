import { Compiler } from '../compiler'
import { SQL_SERVER } from './dialect'

export class SqlServerCompiler extends Compiler {
  override readonly dialect = SQL_SERVER
}
