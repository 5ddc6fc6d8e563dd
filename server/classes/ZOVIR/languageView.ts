// A master with its texts in the user's language, as one document.

import { columnsIn, columnsOf, join, source, tableOf } from '../../runtime'
import type { ColumnsOf, QueryObject, TableDefinition } from '../../runtime'
import { dataClass } from './dataClass'
import type { Additions, DataClass } from './dataClass'
import type { ViewClassName } from './classNames'
import { inUserLanguage, select } from './queries'

type ColumnOf<T extends TableDefinition> = Extract<keyof ColumnsOf<T>, string>

interface Texts<T extends TableDefinition, Shown extends ColumnOf<T>> {
  readonly texts: T
  /** The column that holds the master's key. */
  readonly by: ColumnOf<T>
  /** Of the texts; the language always comes with them. */
  readonly show: readonly Shown[]
}

type ViewAdditions<M extends TableDefinition> = Omit<Additions<M>, 'name' | 'query'>

type WithTexts<A, T extends TableDefinition, Shown extends string> = A & {
  readonly memory: Pick<ColumnsOf<T>, Extract<Shown | 'IDLingua', keyof ColumnsOf<T>>>
}

export function languageView<
  const M extends TableDefinition,
  const T extends TableDefinition,
  const Shown extends ColumnOf<T>,
  const A extends ViewAdditions<M>,
>(
  name: ViewClassName,
  master: M,
  { texts, by, show }: Texts<T, Shown>,
  additions?: A,
): DataClass<M, WithTexts<A, T, Shown>> {
  const shown = new Set<unknown>(['IDLingua', ...show])
  const fromTexts = Object.entries(columnsOf<TableDefinition>(texts)).filter(([column]) => shown.has(column))
  const memory = { ...additions?.memory, ...Object.fromEntries(fromTexts) }
  const query = (): QueryObject => {
    const entity = source<TableDefinition>(master, 'M')
    const text = source<TableDefinition>(texts, 'T')
    return select({
      select: [...columnsIn(entity), ...columnsIn(text).filter(({ expr }) => shown.has(expr))],
      from: [tableOf(entity), join(text, text[by]!, entity.Codice!)],
      where: [inUserLanguage({ IDLingua: text.IDLingua! })],
    })
  }
  // What the texts add stands in `memory`, where the compiler can't follow it.
  return dataClass(master, { ...additions, name, memory, query }) as unknown as DataClass<
    M,
    WithTexts<A, T, Shown>
  >
}
