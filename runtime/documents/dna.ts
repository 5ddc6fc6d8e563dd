// The text that names a document across sessions and devices: "ZOVIR$Ordine",'…' with its class and its key values.
// Texts stand in double quotes, with those inside doubled.

import { isNull } from '../../common/values'
import { plainText } from '../../common/texts'
import type { Session } from '../session/session'
import type { Document } from './document'
import { findDocumentClass } from './documentClasses'
import type { DocumentLoadOptions } from './loading/documentLoading'
import type { DocumentProperty } from './documentProperty'

export interface DnaOptions extends DocumentLoadOptions {
  /** Only the keys are set. */
  skipLoad?: boolean
}

export interface ParsedDna {
  className: string
  pks: unknown[]
}

const DATE_FORMATS = new Map([
  ['da', 'YYYY-MM-DD'],
  ['ti', 'HH:mm:ss'],
  ['dt', 'YYYY-MM-DD HH:mm:ss'],
])
/** A text in quotes or anything without a comma, up to the next comma. */
const ELEMENTS = /(?:"((?:[^"]|"")*)"|([^,]*))(,|$)/y
const NUMBER = /^-?\d+(?:\.\d+)?$/

export function getDNA(document: Document): string {
  const { className, package: library, keys } = document.schema
  const name = className.replace('.', '$')
  return [`"${library ? `${library}.` : ''}${name}"`, ...keys.map((key) => element(document, key))].join()
}

function element(document: Document, { name, datatype }: DocumentProperty): string {
  const value = document.getColumn(name)
  if (isNull(value)) return ''
  if (typeof value === 'string') return `"${value.replaceAll('"', '""')}"`
  const format = DATE_FORMATS.get(datatype ?? '')
  return format && value instanceof Date ? document.app.locale.moment(value).format(format) : plainText(value)
}

/** Whether the document has a value in each of its keys. */
export function hasKeys(document: Document): boolean {
  const { keys } = document.schema
  return keys.length > 0 && keys.every(({ name }) => !isNull(document.getColumn(name)))
}

/** Numbers come back as numbers, other texts without quotes as texts, and nothing as null. */
export function parseDNA(dna: string): ParsedDna {
  const elements: unknown[] = []
  ELEMENTS.lastIndex = 0
  for (let match = ELEMENTS.exec(dna); match; match = ELEMENTS.exec(dna)) {
    const [, quoted, plain = '', end] = match
    if (quoted !== undefined) elements.push(quoted.replaceAll('""', '"'))
    else elements.push(plain === '' ? null : NUMBER.test(plain) ? Number(plain) : plain)
    if (end === '') break
  }
  const [name, ...pks] = elements
  return { className: toClassName(isNull(name) ? '' : plainText(name)), pks }
}

export async function loadByDNA(session: Session, dna: string, given: DnaOptions = {}): Promise<Document> {
  const { skipLoad = false, ...options } = given
  const { className, pks } = parseDNA(dna)
  const { application } = session
  const DocumentClass = findDocumentClass(application, className)
  if (!DocumentClass)
    throw new Error(
      application.classes.get(className)
        ? `classCastException (className ${className} is not an document)`
        : `class ${className} not found`,
    )
  const document = new DocumentClass(session)
  const { keys } = DocumentClass.schema
  for (const [i, { name }] of keys.entries()) if (i < pks.length) document.setValue(name, pks[i])
  if (!skipLoad && pks.length >= keys.length) {
    try {
      await document.load(options)
    } catch (thrown) {
      // The document's own state tells the caller that it isn't loaded.
      session.dttobj.addWarning('', `${dna}: ${(thrown as Error).message}`)
    }
  }
  return document
}

function toClassName(text: string): string {
  if (text.indexOf('$') < 1) return text
  return text.slice(text.lastIndexOf('.') + 1).replace('$', '.')
}
