// A master with its texts in the user's language, as one document.

import { columnsIn, columnsOf, defineSchema, documentClass, join, source, tableOf } from '../../runtime'
import type {
  ColumnsOf,
  Document,
  DocumentClass,
  FieldDefinition,
  MembersOf,
  QueryToken,
  SchemaDefinition,
  TableDefinition,
} from '../../runtime'
import { inUserLanguage, select } from './queries'

type Name<T extends TableDefinition> = T['fields'][number]['name']
type Own = Pick<SchemaDefinition, 'memory' | 'collections' | 'relations'>

export function languageView<
  const M extends TableDefinition,
  const T extends TableDefinition,
  const Shown extends Name<T>,
  const S extends Own,
>(
  name: string,
  { master, texts, by, show, ...own }: { master: M; texts: T; by: Name<T>; show: readonly Shown[] } & S,
): DocumentClass<
  Document &
    MembersOf<
      {
        name: string
        properties: ColumnsOf<M>
        memory: Pick<ColumnsOf<T>, Extract<Shown | 'IDLingua', keyof ColumnsOf<T>>>
      } & S
    >
> {
  const shown = texts.fields.filter(({ name }) => name === 'IDLingua' || show.includes(name as Shown))
  const schema = defineSchema({
    ...(own as object),
    name: `ZOVIR.${name}`,
    model: 'DBVyk',
    table: master.name,
    properties: columnsOf(master),
    memory: {
      ...(own as Own).memory,
      ...Object.fromEntries(shown.map((field: FieldDefinition) => [field.name, { type: field.datatype }])),
    },
    query() {
      const [entity, text] = [
        source(master as TableDefinition, 'M'),
        source(texts as TableDefinition, 'T'),
      ] as unknown as [Record<string, QueryToken>, Record<string, QueryToken> & { IDLingua: QueryToken }]
      return select({
        select: [...columnsIn(entity), ...shown.map((field) => text[field.name]!)],
        from: [tableOf(entity as never), join(text as never, text[by]!, entity['Codice']!)],
        where: [inUserLanguage(text)],
      })
    },
  })
  return documentClass(schema) as never
}
