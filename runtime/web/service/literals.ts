// Reads values as addresses write them: 'text', 12, true, null, 2026-03-01T12:00:00Z, a GUID. Programs write keys and dates
// with and without quotes.

import { isGuid } from '../../../common/ids'
import { isNull } from '../../../common/values'
import type { DocumentProperty } from '../../documents/documentProperty'
import type { Session } from '../../session/session'
import { DATA_TYPE_CLASSES } from '../../values/convert'
import type { DataType } from '../../values/convert'
import { valueOf } from '../memberNames'
import { serviceError } from './serviceErrors'

const DAY = /^\d{4}-\d\d-\d\d$/
/** The sign before the zone is a blank when the program has sent a plain "+". */
const MOMENT = /^(\d{4}-\d\d-\d\d)[T ](\d\d:\d\d(?::\d\d(?:\.\d{1,12})?)?)(Z|[ +-]\d\d:\d\d)?$/i
const TIME = /^(?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d{1,12})?)?$/
const NUMBER = /^[+-]?\d+(?:\.\d+)?(?:e[+-]?\d+)?$/i

/** The value in a form that the column can read, wherever it is sent. */
export function readLiteral(written: string, property: DocumentProperty, session: Session): unknown {
  if (written === 'null') return null
  const quoted = /^'(.*)'$/s.exec(written)?.[1]?.replaceAll("''", "'")
  const value = readText(quoted ?? written, quoted !== undefined, property, session)
  if (isNull(value)) throw serviceError('badValueProperty', property.name, written)
  return value
}

function readText(text: string, isQuoted: boolean, property: DocumentProperty, session: Session): unknown {
  const { datatype, valueList } = property
  // No database takes this sign in a text.
  if (text.includes('\0')) return null
  if (valueList) return valueOf(property, text)
  if (datatype === 'id') return readId(text, property)
  switch (datatype && DATA_TYPE_CLASSES[datatype]) {
    case 'text':
      return isQuoted ? text : null
    case 'number':
      return NUMBER.test(text) && Number.isFinite(Number(text)) ? Number(text) : null
    case 'boolean':
      return { true: true, false: false }[text.toLowerCase()] ?? null
    case 'dateTime':
      return readDate(text, datatype, session)
    default:
      return null
  }
}

export function readId(text: string, { maxlength = 36 }: DocumentProperty): string | null {
  return maxlength !== 36 || isGuid(text) ? text : null
}

/** Moments travel in UTC, days and times of day as they are. */
export function readDate(text: string, datatype: DataType | undefined, { locale }: Session): string | null {
  const [, day, time = '00:00', zone = ''] = MOMENT.exec(text) ?? (DAY.test(text) ? [text, text] : [])
  if (datatype === 'ti') return TIME.test(text) ? text : null
  if (day === undefined) return null
  if (datatype === 'da') return locale.moment(day, 'YYYY-MM-DD', true).isValid() ? day : null
  const moment = zone
    ? new Date(`${day}T${time}${zone.replace(' ', '+').toUpperCase()}`)
    : locale
        .moment(
          `${day}T${time}`,
          ['YYYY-MM-DDTHH:mm', 'YYYY-MM-DDTHH:mm:ss', 'YYYY-MM-DDTHH:mm:ss.SSS'],
          true,
        )
        .toDate()
  return Number.isNaN(moment.getTime()) ? null : moment.toISOString()
}

const KEY = /\s*(?:([\p{L}_][\p{L}\p{N}_]*)\s*=\s*)?('(?:[^']|'')*'|[^',]+)\s*(?:,|$)/uy

/** The values of a document's keys, with their names or in their order. */
export function readKey(
  text: string,
  open: { readonly keys: readonly DocumentProperty[]; find(name: string): DocumentProperty },
  session: Session,
): Record<string, unknown> {
  const written = new Map<string, string>()
  const unnamed = open.keys.map(({ name }) => name)
  KEY.lastIndex = 0
  while (KEY.lastIndex < text.length) {
    const [, name = unnamed.shift(), value = ''] = KEY.exec(text) ?? []
    if (name === undefined || value === '') throw serviceError('malformedRequest')
    if (!open.find(name).pk) throw serviceError('noKeyProperty', name)
    written.set(name, value.trim())
  }
  return Object.fromEntries(
    open.keys.map((key) => {
      const value = written.get(key.name)
      if (value === undefined) throw serviceError('missingPropertyKey', key.name)
      if (value === 'null') throw serviceError('badValueProperty', key.name, value)
      return [key.name, readLiteral(value, key, session)]
    }),
  )
}
