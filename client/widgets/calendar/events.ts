// The rows of a list as events of a calendar, and events as rows. The library makes a text of each key.

import type { Calendar, CalendarOptions, EventApi } from 'fullcalendar'
import { plainText } from '../../../common/texts'
import type { CalendarEvent } from '../../../common/widgets/calendar'
import { isScriptAddress } from '../../widget'
import type { Rows } from '../kit/rows'
import type { Wrapped } from '../kit/wrappedWidget'

/** What the first columns are, whatever their names. */
const FIRST = ['id', 'title', 'start', 'end']

/** The library's earlier names of what other columns set. */
const NEW_FIELDS = { backgroundColor: 'color', textColor: 'contrastColor', rendering: 'display' }

export function findEvents(
  element: Wrapped,
  calendar: Calendar,
  { id, title, start, end }: Partial<CalendarEvent>,
): CalendarEvent[] {
  const isAt = (date: Date | null, wanted: string | null | undefined): boolean =>
    wanted === undefined || date?.getTime() === new Date(wanted ?? '').getTime()
  return calendar
    .getEvents()
    .filter(
      (event) =>
        (id === undefined || event.id === String(id)) &&
        (title === undefined || event.title === title) &&
        isAt(event.start, start) &&
        isAt(event.end, end),
    )
    .map((event) => recordOf(element, event))
}

export function eventsOf({ columns, rows }: Rows): CalendarOptions['events'] {
  return rows.map((row) => {
    const values = row.map((value, place) => [FIRST[place] ?? columns[place], value])
    return readEvent(Object.fromEntries(values.filter(([, value]) => value !== null && value !== undefined)))
  })
}

/** A day comes as the hour 0 of the user's clocks. */
export function readEvent(event: Record<string, unknown>): Record<string, unknown> {
  const { start, end } = event
  const isDay = [start, end ?? start].every((time) =>
    new Date(plainText(time ?? '')).toTimeString().startsWith('00:00'),
  )
  const renamed = Object.entries(NEW_FIELDS).flatMap(([old, name]) =>
    old in event ? [[name, event[old]]] : [],
  )
  return { ...(isDay && { allDay: true }), ...withoutScript(event), ...Object.fromEntries(renamed) }
}

/** A tap on an event opens its address, which a stranger can have typed. */
function withoutScript({ url, ...others }: Record<string, unknown>): Record<string, unknown> {
  return url === undefined || isScriptAddress(plainText(url ?? '')) ? others : { ...others, url }
}

/** Changes that may have the names of the list's columns. */
export function fieldsOf({ columns }: Rows, changes: object): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(changes).map(([name, value]) => [FIRST[columns.indexOf(name)] ?? name, value]),
  )
}

/** Tells the list of a change, by the names of its columns. */
export function tell(
  element: Wrapped,
  name: 'insert' | 'update' | 'delete',
  id: unknown,
  fields: object = {},
): void {
  const { rows } = element
  const nameOf = (field: string): string => rows.columns[FIRST.indexOf(field)] ?? field
  const data = Object.fromEntries(Object.entries(fields).map(([field, value]) => [nameOf(field), value]))
  element.sendEvent('chgData', { name, filter: { [nameOf('id')]: keyOf(rows, id) }, data })
}

export function recordOf(element: Wrapped, event: EventApi): CalendarEvent {
  const { id, title, startStr, endStr, allDay } = event
  return {
    ...event.toPlainObject({ collapseExtendedProps: true }),
    id: keyOf(element.rows, id),
    title,
    start: local(startStr),
    end: endStr ? local(endStr) : null,
    allDay,
  }
}

function keyOf({ rows }: Rows, id: unknown): CalendarEvent['id'] {
  return (rows.find(([key]) => String(key) === String(id))?.[0] ?? id) as CalendarEvent['id']
}

/** The present time of the zone to which the events belong, or of the device. */
export const nowIn = (timeZone: string | undefined): string =>
  // Swedish writes "2027-03-03 10:00:00".
  new Date().toLocaleString('sv', { timeZone })

/** The time as the user's clocks show it: without the difference to that of Greenwich. */
export const local = (time: string): string => time.replace(/(T.*)([+-]\d\d:\d\d|Z)$/, '$1')
