import { moment } from '../../../common/moment'
import type { DataType } from '../../values/convert'

const DATE_TIME = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)(Z|[+-]\d\d:\d\d)?)?$/

/**
 * The value as "2026-12-24T18:30:00.000Z", for databases that compare texts or don't know zones. Undefined when it is no
 * point in time.
 */
export function pointInTime(value: unknown, dataType: DataType | undefined): string | undefined {
  if (dataType && dataType !== 'dt') return undefined
  if (value instanceof Date || moment.isMoment(value)) return value.toISOString()
  if (!dataType || typeof value !== 'string') return undefined
  const [, day, time = '00:00', zone = 'Z'] = DATE_TIME.exec(value) ?? []
  const point = new Date(`${day}T${time}${zone}`)
  // The database complains about the others.
  return Number.isNaN(point.getTime()) ? undefined : point.toISOString()
}
