// Reads and writes CSV. The library is loaded with the first use.

import type * as Papa from 'papaparse'
import type { ParseConfig, ParseResult, UnparseConfig, UnparseObject } from 'papaparse'
import type { File } from './file'

type Library = typeof Papa

async function library(): Promise<Library> {
  const loaded = (await import('papaparse')) as Library & { readonly default?: Library }
  return loaded.default ?? loaded
}

export const Papaparse = {
  /** Lines that are no CSV are told in the result's `errors`. */
  async parseString(text: string, config: ParseConfig = {}): Promise<ParseResult<unknown>> {
    return (await library()).parse(text, config)
  },

  async parseFile(file: File, config?: ParseConfig): Promise<ParseResult<unknown>> {
    return Papaparse.parseString(await file.readAll(), config)
  },

  async unparse(data: UnparseObject<readonly unknown[]>, config?: UnparseConfig): Promise<string> {
    return (await library()).unparse(data as UnparseObject<unknown[]>, config)
  },
}
