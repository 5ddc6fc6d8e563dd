// Reads the options of a query: which documents are asked for, in which order, and what of them.

import { fromBase64, toBase64 } from '../../../common/buffers'
import { asRecord, isRecord, parseJson } from '../../../common/values'
import type { Criteria } from '../../dataMaps/searching/criteria'
import type { Session } from '../../session/session'
import type { Option } from './askedResource'
import { readFilter } from './filterReader'
import { readLiteral } from './literals'
import type { OpenClass } from './openClasses'
import { serviceError } from './serviceErrors'

export interface QueryOptions {
  where?: Criteria
  /** The properties that are asked for. Without it all are. */
  select?: ReadonlySet<string>
  /** The lists of children that are asked for by their names. */
  expand?: ReadonlySet<string>
  orderBy?: readonly Readonly<Record<string, 'asc' | 'desc'>>[]
  count?: boolean
  top?: number
  skip?: number
  /** Levels of children. */
  childLevel?: number
  from?: PageStart
}

/** Where a page begins. Programs get it with the page before, and give it back. */
export interface PageStart {
  /** The end of the page before. */
  readonly after: string
  /** How many documents come before it. A service that keeps them finds it only by that. */
  readonly skip?: number | undefined
  readonly size: number
  /** How many documents are still wanted, if not all. */
  readonly left?: number | undefined
}

/** What an option says of the documents of a class. */
type Reader = (options: QueryOptions, text: string, about: { open: OpenClass; session: Session }) => void

const READERS = new Map<string, Reader>([
  [
    '$filter',
    (options, text, { open, session }) => {
      options.where = readFilter(text, {
        find: (name) => open.findColumn(name),
        read: (written, property) => readLiteral(written, property, session),
      })
    },
  ],
  [
    '$select',
    (options, text, { open }) => {
      const names = listOf(text).filter((name) => name !== '*' && !open.children.has(name))
      for (const name of names) open.find(plainName(name))
      if (names.length > 0) options.select = new Set(names)
    },
  ],
  [
    '$expand',
    (options, text, { open }) => {
      const names = listOf(text).flatMap((name) => (name === '*' ? [...open.children.keys()] : [name]))
      for (const name of names)
        if (!open.children.has(plainName(name))) throw serviceError('unknownProperty', name)
      options.expand = new Set(names)
    },
  ],
  [
    '$orderby',
    (options, text, { open }) => {
      options.orderBy = listOf(text).map((item) => {
        const [name = '', direction = 'asc', ...more] = item.split(/\s+/)
        if ((direction !== 'asc' && direction !== 'desc') || more.length > 0)
          throw serviceError('notImplemented', item)
        return { [open.findColumn(plainName(name)).name]: direction }
      })
    },
  ],
  [
    '$count',
    (options, text) => {
      if (text !== 'true' && text !== 'false') throw serviceError('badValueOption', '$count', text)
      options.count = text === 'true'
    },
  ],
  ['$top', (options, text) => (options.top = wholeNumber('$top', text))],
  ['$skip', (options, text) => (options.skip = wholeNumber('$skip', text))],
  ['$skiptoken', (options, text, { open }) => (options.from = readPageStart(text, open))],
  ['childLevel', (options, text) => (options.childLevel = wholeNumber('childLevel', text))],
  [
    '$format',
    (_options, text) => {
      if (!/^(json|application\/json)\b/.test(text)) throw serviceError('notAcceptable', text)
    },
  ],
])

export function readOptions(given: readonly Option[], open: OpenClass, session: Session): QueryOptions {
  const options: QueryOptions = {}
  for (const [name, text] of given) {
    const read = READERS.get(name)
    if (read) read(options, text, { open, session })
    else throw serviceError(name.startsWith('$') ? 'notImplemented' : 'unknownOption', name)
  }
  return options
}

function listOf(text: string): string[] {
  return text
    .split(',')
    .map((item) => item.trim())
    .filter((item) => item !== '')
}

/** Paths, functions and options of their own aren't understood. */
function plainName(name: string): string {
  if (!/^[\p{L}\p{N}_]+$/u.test(name)) throw serviceError('notImplemented', name)
  return name
}

function wholeNumber(option: string, text: string): number {
  const number = /^\d+$/.test(text) ? Number(text) : NaN
  if (!Number.isSafeInteger(number)) throw serviceError('badValueOption', option, text)
  return number
}

export function writePageStart(start: PageStart): string {
  return toBase64(JSON.stringify(start))
}

function readPageStart(text: string, open: OpenClass): PageStart {
  const known: unknown = parseJson(decoded(text))
  const { after, skip, size, left } = asRecord(known)
  const row = typeof after === 'string' ? parseJson(after) : undefined
  const isWhole = (number: unknown): number is number => Number.isSafeInteger(number) && Number(number) > 0
  const isPossible = (number: unknown): number is number | undefined =>
    number === undefined || isWhole(number)
  if (
    typeof after !== 'string' ||
    !isRecord(row) ||
    row['@s.type'] !== open.documentClass.schema.className ||
    !isWhole(size) ||
    !isPossible(skip) ||
    !isPossible(left)
  )
    throw serviceError('badValueOption', '$skiptoken', text)
  return { after, skip, size, left }
}

function decoded(text: string): string {
  try {
    return fromBase64(text)
  } catch {
    return ''
  }
}
