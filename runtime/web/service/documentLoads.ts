// Answers programs that read documents: a set page by page, one document, its children, or a set as a table for
// spreadsheets.

import { dataMapLists } from '../../values/runtime'
import { Collection } from '../../documents/collection'
import type { CollectionLoadOptions } from '../../documents/collection'
import type { Document } from '../../documents/document'
import type { WebApiAnswer } from '../../documents/rights'
import type { Session } from '../../session/session'
import type { Asked } from './asked'
import { rawOptions, readOption } from './askedResource'
import { writeDocument } from './documentBody'
import { readKey } from './literals'
import { typeOf } from './metadata'
import type { OpenClass } from './openClasses'
import { readOptions, writePageStart } from './queryOptions'
import type { PageStart, QueryOptions } from './queryOptions'
import { serviceError } from './serviceErrors'
import { writeRows, writeTitles } from './table'

/**
 * Pages of a set continue behind their last document with the first mode; the second serves only
 * for counting.
 */
const { keyset, offset } = dataMapLists.dataPagingModes
/** Most documents of one answer. The next ones follow at the address that it names. */
const LARGEST_PAGE = 1000
/**
 * Smaller, because each document brings its lists of children along.
 */
const LARGEST_PAGE_WITH_CHILDREN = 100
/** Most rows of a table, which has no pages. */
const MOST_ROWS = 20_000

/**
 * Gives one page and, if there are more, the address of the next. The count runs beside the load
 * and follows the filter alone, so skip and top don't change it. A page size from the preference
 * goes before the one that the token has kept from the page before.
 */
export async function answerSet(asked: Asked, open: OpenClass): Promise<WebApiAnswer> {
  const { session, resource } = asked
  const options = readOptions(resource.options, open, session)
  const { count, where } = options
  const [{ documents, next }, total] = await Promise.all([
    loadPage(session, open, options, wishedSize(asked) ?? options.from?.size),
    count ? countAll(session, open, where) : undefined,
  ])
  const form = { ...asked.form, ...options }
  return {
    status: 200,
    body: {
      ...asked.context(open.name),
      ...(total !== undefined && { '@odata.count': total }),
      value: documents.map((document) => writeDocument(document, open, form)),
      ...(next && { '@odata.nextLink': nextLink(asked, { $skiptoken: writePageStart(next) }) }),
    },
  }
}

/**
 * Only the filter matters here; the number goes out as bare text, not as JSON.
 */
export async function answerCount({ session, resource }: Asked, open: OpenClass): Promise<WebApiAnswer> {
  const { where } = readOptions(resource.options, open, session)
  return { status: 200, body: String(await countAll(session, open, where)) }
}

/**
 * Joins all pages into one text, as a table can't name a next address. The titles come first, so
 * an empty set still gives its heading.
 */
export async function answerTable({ session, resource }: Asked, open: OpenClass): Promise<WebApiAnswer> {
  const options = readOptions(resource.options, open, session)
  let [table, count] = [writeTitles(open, options.select), 0]
  // The first round must run without a start; later ones run only while the page before has named
  // the next.
  for (let from = options.from, isFirst = true; isFirst || from; isFirst = false) {
    const { documents, next } = await loadPage(session, open, { ...options, ...(from && { from }) })
    table += writeRows(documents, open, options.select)
    count += documents.length
    // Checked after each page, so a longer set stops early and fails as a whole instead of
    // arriving cut off: 20,000 rows pass, 20,001 don't.
    if (count > MOST_ROWS) throw serviceError('tooManyRows', String(MOST_ROWS))
    from = next
  }
  return {
    status: 200,
    body: table,
    headers: {
      'content-type': 'text/csv; charset=utf-8',
      'content-disposition': `attachment; filename="${open.name}.csv"`,
    },
  }
}

/**
 * The levels decide which lists of children are loaded, and the form then leaves out those that
 * weren't asked for.
 */
export async function answerDocument(asked: Asked, open: OpenClass): Promise<WebApiAnswer> {
  const options = readOptions(asked.resource.options, open, asked.session)
  const document = await findDocument(asked, open, levelsOf(options))
  const form = { ...asked.form, ...options }
  return {
    status: 200,
    body: { ...asked.context(`${open.name}/$entity`), ...writeDocument(document, open, form) },
  }
}

/**
 * Pages a list in memory: each request loads all children that match and cuts its part out. The
 * options are read against the class of the children, and the parent is loaded without them,
 * because the list gets its own filter and order.
 */
export async function answerChildren(asked: Asked, open: OpenClass, name: string): Promise<WebApiAnswer> {
  const { session, resource } = asked
  const child = open.children.get(name)
  if (!child) throw serviceError('unknownMethod', name)
  const options = readOptions(resource.options, child, session)
  const { where, skip = 0, top = Infinity, count } = options
  const parent = await findDocument(asked, open)
  const list = parent.getColl(name)
  list.onError = () => undefined
  // Must come before sortBy is read below. Without this option the list's own order stays.
  if (options.orderBy) list.orderBy = options.orderBy
  // Without an order among equals, the next page could bring some of them again.
  const given = list.sortBy.map(({ column, isDescending }) => ({ [column]: isDescending ? 'desc' : 'asc' }))
  // Keys that don't sort yet are added behind the rest: a descending "date" with the key "id"
  // becomes date desc, id asc.
  const keys = child.keys.filter((key) => !list.sortBy.some(({ column }) => column === key.name))
  const orderBy = [...given, ...keys.map((key) => ({ [key.name]: 'asc' }))]
  await list.load({ where, orderBy, childLevel: levelsOf(options) })
  const size = Math.min(top, wishedSize(asked) ?? Infinity, LARGEST_PAGE)
  const end = skip + size
  const documents = [...list].slice(skip, end)
  // With 2,500 children and a top of 1,500, the first answer holds 1,000 and names skip 1000 and
  // top 500. The second has size 500, which equals its top, so no further address follows.
  const rest = { $skip: String(end), ...(top < Infinity && { $top: String(top - size) }) }
  const form = { ...asked.form, ...options }
  return {
    status: 200,
    body: {
      ...asked.context(typeOf({ list: child.documentClass.schema.className })),
      ...(count && { '@odata.count': list.length }),
      value: documents.map((document) => writeDocument(document, child, form)),
      ...(size < top && end < list.length && { '@odata.nextLink': nextLink(asked, rest) }),
    },
  }
}

/** The document that the address names. Fails when there is none, or none for this visitor. */
export async function findDocument(
  { session, resource }: Asked,
  open: OpenClass,
  childLevel = 0,
): Promise<Document> {
  const document = await loadByKey(session, open, readKey(resource.key ?? '', open, session), childLevel)
  if (!document) throw serviceError('notFound')
  return document
}

/**
 * Each part of the key becomes a condition and all must hold. Gives undefined when nothing
 * matches, which findDocument turns into an error and answerSaved bears.
 */
export async function loadByKey(
  session: Session,
  open: OpenClass,
  key: Readonly<Record<string, unknown>>,
  childLevel: number,
): Promise<Document | undefined> {
  const all = Object.entries(key).map(([column, value]) => ({ column, is: 'eq', value }) as const)
  return (await load(session, open, { where: { all }, childLevel })).rows[0]
}

async function load(
  session: Session,
  { documentClass }: OpenClass,
  options: CollectionLoadOptions,
): Promise<Collection> {
  const found = new Collection(session, documentClass)
  // The program hears of a failure. It concerns nobody else.
  found.onError = () => undefined
  return found.load(options)
}

interface Page {
  readonly documents: readonly Document[]
  /** Missing after the last page. */
  readonly next?: PageStart | undefined
}

/**
 * Loads one page and tells where the next starts. That start carries all that the following
 * request needs: the position, the number of documents passed, the page size and how many are
 * still wanted.
 */
async function loadPage(
  session: Session,
  open: OpenClass,
  options: QueryOptions,
  wished = Infinity,
): Promise<Page> {
  const { where, orderBy, from } = options
  const childLevel = levelsOf(options)
  // Undefined means no limit. A token goes before top, since it knows what earlier pages have used
  // up.
  const left = from ? from.left : options.top
  if (left === 0) return { documents: [] }
  const size = Math.min(wished, childLevel > 0 ? LARGEST_PAGE_WITH_CHILDREN : LARGEST_PAGE)
  // A top of 250 with children gives pages of 100, 100 and 50. The token keeps size, not this
  // smaller number.
  const pageSize = Math.min(size, left ?? Infinity)
  const start = (from ?? options).skip ?? 0
  const found = await load(session, open, {
    where,
    orderBy,
    childLevel,
    pagingMode: keyset,
    pageSize,
    offset: start,
    after: from?.after,
  })
  const documents = [...found]
  // A page that isn't full is the last. A full one may be too, and then the next address leads to
  // an empty page.
  const after = documents.length === pageSize ? session.sync?.cloudSide.pageEnd(found) : undefined
  const rest = left && left - documents.length
  if (after === undefined || rest === 0) return { documents }
  return { documents, next: { after, skip: start + documents.length, size, left: rest } }
}

/** How many there are, whatever part of them is asked for. */
async function countAll(session: Session, open: OpenClass, where: QueryOptions['where']): Promise<number> {
  // Asks for a single document; with preCount the length stands for all matches, not for the
  // loaded rows.
  return (await load(session, open, { where, pagingMode: offset, pageSize: 1, preCount: true })).length
}

/** How many documents the program wants at once. */
function wishedSize(asked: Asked): number | undefined {
  // A missing or unreadable preference gives NaN, which fails the comparison like 0 and negative
  // numbers do; "50.7" gives 50.
  const wished = Math.trunc(Number(asked.preference('maxpagesize')))
  return wished > 0 ? wished : undefined
}

/**
 * An explicit level wins, even 0; otherwise naming at least one list to expand means one level.
 */
export function levelsOf({ childLevel, expand }: QueryOptions): number {
  return childLevel ?? (expand?.size ? 1 : 0)
}

/** The same question, from there on. `start`: the options that say where. */
function nextLink({ root, url }: Asked, start: Readonly<Record<string, string>>): string {
  // The old start must go, or it would count twice: the token or the new skip and top already
  // contain it. Names are compared decoded, so "%24skip" is found too, while the kept options stay
  // exactly as they were sent.
  const replaced = new Set(['$skiptoken', '$skip', '$top'])
  const kept = rawOptions(url).filter((raw) => !replaced.has(readOption(raw)[0]))
  const added = Object.entries(start).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
  // Drops the first step of the path, because root already ends with the name of the service:
  // "/x/Orders?$top=5" gives "/Orders".
  const [, path = ''] = /^\/[^/]*(\/[^?]*)/.exec(url) ?? []
  return `${root}${path}?${[...kept, ...added].join('&')}`
}
