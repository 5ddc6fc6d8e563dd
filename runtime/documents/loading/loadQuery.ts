// The select that loads the documents of a class: the columns of its table, those of the class that it extends, and what
// it reads from the tables of related documents.

import type { Application } from '../../application/application'
import { copyQuery } from '../../dataMaps/loading/copyQuery'
import { getClientRefs } from '../../database/findClientRefs'
import { field, op } from '../../database/query'
import type { QueryObject, QueryToken, TableToken } from '../../database/query'
import type { DocumentClass } from '../documentClass'
import { findDocumentClass } from '../documentClasses'
import type { DocumentProperty } from '../documentProperty'
import type { DocumentSchema, RelatedDocDefinition } from '../documentSchema'
import { documentsOf } from '../documents'

const OUTER_JOIN = 'left outer join'

/** Nothing for a class without a table. The query is shared, so callers copy it before they change it. */
export function getLoadQuery(
  application: Application,
  documentClass: DocumentClass,
): QueryObject | undefined {
  const { definition } = documentClass.schema
  const { loadQueries } = documentsOf(application)
  if (!loadQueries.has(definition))
    loadQueries.set(definition, definition.query?.() ?? buildQuery(application, documentClass))
  return loadQueries.get(definition)
}

/** Whether the query reads values of the session, so that each user may get other documents. */
export function isPersonal(application: Application, documentClass: DocumentClass): boolean {
  const query = getLoadQuery(application, documentClass)
  return query !== undefined && getClientRefs(query).length > 0
}

function buildQuery(application: Application, { schema }: DocumentClass): QueryObject | undefined {
  const baseClass = schema.definition.base?.class
  const baseQuery = baseClass && getLoadQuery(application, baseClass)
  if (!schema.dmCode) return baseQuery
  if (!baseQuery && !schema.datamodel) return undefined
  const tables = new TableList(baseQuery ? copyQuery(baseQuery) : { dm: schema.datamodel, type: 's' })

  const base = tables.from.findLast(({ join }) => join !== OUTER_JOIN)
  const own = tables.add(schema)
  if (base) {
    own.join = 'inner join'
    own.p = equal(base, Object.keys(schema.fieldMap), own, Object.values(schema.fieldMap))
  }
  const related = new Map<RelatedDocDefinition, TableToken>()
  for (const property of schema.ownProperties) {
    const { name, dmCode } = property
    if (!dmCode) continue
    const source = property.relatedDoc ? joinRelated(application, tables, schema, property, related) : own
    tables.select.push({
      expr: dmCode,
      from: source.alias ?? '',
      ...(name === dmCode ? {} : { alias: name }),
    })
  }
  return tables.query
}

/** Joins the table that the property is read from, once for all properties of the relation. */
function joinRelated(
  application: Application,
  tables: TableList,
  schema: DocumentSchema,
  { name, relatedDoc, relatedCls }: DocumentProperty,
  related: Map<RelatedDocDefinition, TableToken>,
): TableToken {
  const declaring = relatedCls ? findDocumentClass(application, relatedCls)?.schema : schema
  const relation = declaring?.relatedDocs.find((known) => known.name === relatedDoc)
  const target = relation && findDocumentClass(application, relation.class)?.schema
  const source = tables.from.find(
    (table) => table.expr === declaring?.dmCode && table.schema === declaring?.dmSchema,
  )
  if (!relation || !target?.dmCode || !source)
    throw new Error(`${schema.className} reads ${name} through ${relatedDoc}, which leads to no table`)
  const known = related.get(relation)
  if (known) return known
  const joined = tables.add(target)
  joined.join = OUTER_JOIN
  joined.p = equal(joined, relation.pks, source, relation.fks)
  related.set(relation, joined)
  return joined
}

/** The tables of a query. Aliases are only needed when there are several. */
class TableList {
  readonly from: TableToken[]
  readonly select: QueryToken[]

  constructor(readonly query: QueryObject) {
    this.from = query.from ??= []
    this.select = query.select ??= []
  }

  add({ dmCode: expr = '', dmSchema: schema }: DocumentSchema): TableToken {
    const table: TableToken = schema ? { expr, schema } : { expr }
    const [only] = this.from
    if (only && this.from.length === 1 && !only.alias) {
      only.alias = this.freeAlias()
      for (const token of this.select) token.from = only.alias
    }
    if (only) table.alias = this.freeAlias()
    this.from.push(table)
    return table
  }

  private freeAlias(): string {
    const used = new Set(this.from.map(({ alias }) => alias))
    let number = 0
    while (used.has(aliasOf(number))) number++
    return aliasOf(number)
  }
}

/** A, B, … Z, and then T26, T27, … */
function aliasOf(number: number): string {
  return number < 26 ? String.fromCharCode(65 + number) : `T${number}`
}

/** The condition of a join: each column of the one table has the value of its partner in the other. */
function equal(
  left: TableToken,
  names: readonly string[],
  right: TableToken,
  others: readonly string[],
): QueryToken[] {
  const pairs = names.map((name, i) => op('=', field(name, left.alias), field(others[i]!, right.alias)))
  return [pairs.reduce((condition, pair) => op('and', condition, pair))]
}
