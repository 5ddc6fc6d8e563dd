// Makes a class whose documents are a record and its texts in the user's language.

import { columnsIn, columnsOf, join, op, source, tableOf, value } from '../../../runtime'
import type {
  ColumnsOf,
  QueryObject,
  QueryToken,
  Source,
  TableDefinition,
  TableToken,
} from '../../../runtime'
import { dataClass } from './dataClass'
import type { Additions, DataClass } from './dataClass'
import type { ClassName } from '../classNames'
import { select, userLanguage } from './queries'

type ColumnOf<T extends TableDefinition> = Extract<keyof ColumnsOf<T>, string>

interface Texts<T extends TableDefinition, Shown extends ColumnOf<T>> {
  readonly texts: T
  /** The column of the texts with the record's key. */
  readonly by: ColumnOf<T>
  /** The columns of the texts that the view has. The language is always one of them. */
  readonly show: readonly Shown[]
}

/** Where the texts of a view are stored. */
export interface TextsOfView {
  readonly table: string
  readonly by: string
  readonly show: readonly string[]
}

/** Columns from further tables. */
export interface Joined {
  /** Each has the name of a value in `memory`. */
  readonly select: readonly QueryToken[]
  readonly from: readonly TableToken[]
}

interface ViewAdditions<M extends TableDefinition> extends Omit<Additions<M>, 'name' | 'query'> {
  readonly joins?: (master: Source<M>) => Joined
}

type WithTexts<A, T extends TableDefinition, Shown extends string> = A & {
  readonly memory: Pick<ColumnsOf<T>, Extract<Shown | 'IDLingua', keyof ColumnsOf<T>>>
}

/** The query of a view. With its tables one can add conditions. */
export interface ViewQuery<M extends TableDefinition, T extends TableDefinition> {
  readonly master: Source<M>
  readonly text: Source<T>
  readonly query: QueryObject
}

export type LanguageView<
  M extends TableDefinition,
  T extends TableDefinition,
  A extends Additions,
> = DataClass<M, A> & {
  /** `IDLingua`: the language of the texts. Without it, the user's. */
  viewQuery(IDLingua?: string): ViewQuery<M, T>
}

export function languageView<
  const M extends TableDefinition,
  const T extends TableDefinition,
  const Shown extends ColumnOf<T>,
  const A extends ViewAdditions<M>,
>(
  name: ClassName,
  master: M,
  { texts, by, show }: Texts<T, Shown>,
  additions?: A,
): LanguageView<M, T, WithTexts<A, T, Shown>> {
  const { joins, ...others }: ViewAdditions<M> = additions ?? {}
  const shown = new Set<unknown>(['IDLingua', ...show])
  const fromTexts = Object.entries(columnsOf<TableDefinition>(texts)).filter(([column]) => shown.has(column))
  const memory = { ...others.memory, ...Object.fromEntries(fromTexts) }
  const viewQuery = (language = userLanguage()): ViewQuery<M, T> => {
    const entity = source(master, 'M')
    const text = source(texts, 'T')
    // Only the callers know which columns the tables have.
    const [ofMaster, ofText]: [Source, Source] = [entity, text]
    const joined = joins?.(entity)
    const query = select({
      select: [
        ...columnsIn(entity),
        ...columnsIn(text).filter(({ expr }) => shown.has(expr)),
        ...(joined?.select ?? []),
      ],
      from: [tableOf(entity), join(text, ofText[by]!, ofMaster.Codice!), ...(joined?.from ?? [])],
      where: [op('=', ofText.IDLingua!, language)],
    })
    return { master: entity, text, query }
  }
  const View = dataClass(master, { ...others, name, memory, query: () => viewQuery().query })
  const textsOfView: TextsOfView = { table: texts.name, by, show }
  Object.defineProperty(View, 'texts', { value: textsOfView })
  Object.defineProperty(View, 'viewQuery', {
    value: (IDLingua?: string) => viewQuery(IDLingua === undefined ? undefined : value(IDLingua)),
  })
  // The columns of the texts are in `memory`. The compiler can't see that.
  return View as unknown as LanguageView<M, T, WithTexts<A, T, Shown>>
}
