import { Compiler } from '../compiler'
import { ORACLE } from './dialect'

export class OracleCompiler extends Compiler {
  override readonly dialect = ORACLE

  override normalizeName(name: string): string {
    return name.toUpperCase()
  }
}
