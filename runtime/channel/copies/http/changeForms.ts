// How the servers of the older synchronisation write documents: changes go there as XML attributes and come back as members of
// a JSON record, and each value is a text.

import { htmlDecode, plainText } from '../../../../common/texts'
import { isBuffer, isNull, isRecord } from '../../../../common/values'
import type { Document } from '../../../documents/document'
import type { DocumentProperty } from '../../../documents/documentProperty'
import type { Session } from '../../../session/session'
import { DATA_TYPE_CLASSES } from '../../../values/convert'
import type { DataType } from '../../../values/convert'
import type { Entry } from '../phone/outbox'

declare module '../../../documents/document' {
  interface Document {
    /** Names of properties that a server of the older synchronisation never gets, nor changes. */
    do_dontSync?: readonly string[]
    /** The domain of the document there. */
    do_domain?: string
    /** Its changes stay on the phone. */
    suspendSync?: boolean
  }
}

const NULL = '~~NULL~~'
const DATE_TIME = 'YYYY-MM-DD HH:mm:ss'

export function valueToText(value: unknown, { locale }: Session): string {
  if (isNull(value)) return NULL
  if (value instanceof Date) return locale.moment(value).format(DATE_TIME)
  if (typeof value === 'boolean') return value ? '-1' : '0'
  if (isBuffer(value)) return plainText(locale.convertValue(value, { srcDT: 'bl', dstDT: 'vc' }))
  return plainText(value)
}

/** A text that the type doesn't know gives null. */
export function textToValue(
  text: unknown,
  datatype: DataType | undefined,
  { locale }: Session,
  format = DATE_TIME,
): unknown {
  if (isNull(text) || text === '' || text === NULL) return null
  switch (datatype && DATA_TYPE_CLASSES[datatype]) {
    case 'dateTime': {
      const moment = locale.moment(plainText(text), format, true)
      return moment.isValid() ? moment.toDate() : null
    }
    case 'number': {
      const number = datatype === 'i' ? Number.parseInt(plainText(text)) : Number.parseFloat(plainText(text))
      return Number.isNaN(number) ? null : number
    }
    case 'boolean':
      return plainText(text) === '-1'
    case 'text':
      return plainText(text)
    default:
      return text
  }
}

/** Each character that isn't plain becomes a number, so that any parser reads it. */
export function attribute(name: string, value: string): string {
  const encoded = value.replaceAll(/[^ -~]|["&<>]/gu, (char) => `&#${char.codePointAt(0)};`)
  return ` ${name}="${encoded}"`
}

/** The element for one changed document. `isLocked`: the server compares what the document held before. */
export function changeElement({ id, body }: Entry, document: Document, isLocked: boolean): string {
  const { schema, inserted, deleted, originalValues, app } = document
  const state = inserted ? 'I' : deleted ? 'D' : 'U'
  const names = [...(body.above ?? []), document.getDNA()].map((dna) => `{${dna}}`).join('')
  const attributes = [attribute('ss_id', String(id)), attribute('ss_dna', names), attribute('ss_stt', state)]
  const isSent = (property: DocumentProperty): boolean =>
    schema.isCopied(property) &&
    !body.leftOut?.includes(property.name) &&
    !deleted &&
    (inserted || originalValues?.has(property.name) === true)
  for (const property of schema.properties.filter(isSent)) {
    const { name, tag = name, datatype } = property
    attributes.push(attribute(tag, valueToText(document.getColumn(name), app)))
    if (isLocked && datatype !== 'bl')
      attributes.push(attribute(`${tag}_old`, valueToText(document.getOriginalValue(name), app)))
  }
  return `<do${attributes.join('')}/>`
}

/** A document as the server sends it. */
export type SentDocument = Readonly<Record<string, unknown>>

/** The names in a complete identity, the outermost document first. */
export function namesIn({ ss_dna: identity }: SentDocument): string[] {
  const text = plainText(identity ?? '')
  return text.startsWith('{') && text.endsWith('}') ? text.slice(1, -1).split('}{') : []
}

/** What the server has to say against the document. */
export function errorsIn(sent: SentDocument): string[] {
  return Object.entries(sent).flatMap(([name, value]) =>
    (name.endsWith('_err') && name !== 'ss_err') || /^do_err\d+$/.test(name) ? [decoded(value)] : [],
  )
}

export interface Taking {
  /** The properties have no names there, but "P" and their position. */
  readonly isByPosition?: boolean
  /** `old`: what the server believes that the phone has; missing when it says nothing of that. */
  readonly mayTake?: (property: string, old: unknown) => boolean
}

/** Takes the values that the server has sent, and gives their number. */
export function takeValues(
  document: Document,
  sent: SentDocument,
  { isByPosition = false, mayTake = () => true }: Taking = {},
): number {
  const { schema, app } = document
  // It has sent all values, and the others are empty.
  const isWhole = sent.ss_id === 0
  let taken = 0
  for (const [i, property] of schema.properties.entries()) {
    const { name, tag = name, datatype, pk } = property
    if (!schema.isCopied(property) || document.do_dontSync?.includes(name)) continue
    const names = isWhole && isByPosition ? [`P${i + 1}`] : [tag, name]
    const key = names.find((each) => Object.hasOwn(sent, each))
    if (key === undefined) {
      if (isWhole && !pk) document.assignValue(name, null, false)
      continue
    }
    const read = (text: unknown): unknown =>
      textToValue(isWhole && typeof text === 'string' ? decoded(text) : text, datatype, app)
    const old = datatype === 'bl' ? undefined : sent[`${key}_old`]
    if (!mayTake(name, old === undefined ? undefined : read(old))) continue
    document.assignValue(name, read(sent[key]), false)
    taken++
  }
  return taken
}

export function decoded(value: unknown): string {
  return htmlDecode(plainText(value), { named: true })
}

/** The server writes a list of one as its only item. */
export function listIn(value: unknown): SentDocument[] {
  return [value].flat().filter(isRecord)
}
