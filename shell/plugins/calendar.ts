// The calendars of the phone and their events.

import { registerPlugin } from '@capacitor/core'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf, Parameters } from './adapter'

interface CalendarEvent {
  id: string
  title: string
  location: string | null
  description: string | null
  startDate: number
  endDate: number
  calendarId: string | null
  isAllDay?: boolean
  isPartOfSeries?: boolean
  /** On Android: the series of a time that was changed by itself. */
  masterId?: string | null
  /** On an iPhone: the time was changed by itself. */
  isDetached?: boolean | null
}

interface Deletion {
  deleted: string[]
  failed: string[]
}

interface CalendarPlugin {
  listCalendars(): Promise<{ result: { id: string; title: string }[] }>
  createCalendar(options: object): Promise<{ id: string }>
  deleteCalendar(options: object): Promise<void>
  openCalendar(options: object): Promise<void>
  createEvent(options: object): Promise<{ id: string }>
  createEventWithPrompt(options: object): Promise<{ id: string | null }>
  modifyEvent(options: object): Promise<void>
  deleteEventsById(options: object): Promise<{ result: Deletion }>
  getDefaultCalendar(options: object): Promise<{ result: { id: string } | null }>
  listEventsInRange(options: object): Promise<{ result: CalendarEvent[] }>
  checkPermission(options: object): Promise<{ result: string }>
  requestPermission(options: object): Promise<{ result: string }>
}

/** Its package belongs to shell/package.json. */
const Calendar = registerPlugin<CalendarPlugin>('CapacitorCalendar')
const DAY = 86_400_000
const YEAR = 31_556_952_000
const DECADE = 10 * YEAR
/** An iPhone looks through four years at most, and says nothing of the others. */
const LONGEST = 4 * 365 * DAY
const ALONE = 0
const WITH_LATER_TIMES = 1
/** By these an event is found. */
const MARKS = ['title', 'location', 'notes', 'startDate', 'endDate']

export const calendar = ({ configuration, system }: Launcher): AdapterOf<'calendar'> => ({
  operations: {
    listCalendars: async () => (await Calendar.listCalendars()).result,
    async createCalendar({ calendarName }) {
      // Android makes none without an owner.
      const { launcherName } = configuration
      const owner = { accountName: launcherName, ownerAccount: launcherName }
      return (await Calendar.createCalendar({ title: calendarName, ...owner })).id
    },
    deleteCalendar: async ({ calendarName }) => {
      await Calendar.deleteCalendar({ id: await calendarId(calendarName) })
      return true
    },
    openCalendar: async ({ date }) => {
      await Calendar.openCalendar({ date: momentOf(date) })
      return true
    },
    hasPermission: (asked) => areAll(asked, (options) => Calendar.checkPermission(options)),
    requestPermission: (asked) => areAll(asked, (options) => Calendar.requestPermission(options)),

    listEventsInRange: ({ startDate, endDate }) => eventsBetween(momentOf(startDate), momentOf(endDate)),
    findAllEventsInNamedCalendar: async ({ calendarName }) => {
      const id = await calendarId(calendarName)
      const events = await eventsBetween(Date.now() - DECADE, Date.now() + DECADE)
      return events.filter((event) => event.calendarId === id)
    },
    createEvent: async ({ options }) => {
      const { title, location, notes, startDate, endDate, interactive, ...others } = asRecord(options)
      const { recurrence, recurrenceEndDate } = others
      const start = momentOf(startDate)
      const event = {
        ...others,
        // The phone looks for it in the rule.
        ...(Boolean(recurrenceEndDate) && {
          recurrence: { ...asRecord(recurrence), end: momentOf(recurrenceEndDate) },
        }),
        title: plainText(title || 'New event'),
        location: plainText(location ?? ''),
        description: plainText(notes ?? ''),
        startDate: start,
        // None ends before it begins.
        endDate: endDate ? momentOf(endDate) : start,
      }
      if (interactive) return (await Calendar.createEventWithPrompt(event)).id
      // With an end, Android would take the first time for the last one.
      if (system === 'android' && asRecord(recurrence).frequency) return createWithLength(event)
      return (await Calendar.createEvent(event)).id
    },
    findEvent: ({ options }) => find(asRecord(options), Date.now() + YEAR),
    deleteEvent: async ({ options }) => {
      const { calendarName, ...wanted } = asRecord(options)
      mustBeNamed(wanted)
      const id = calendarName ? await calendarId(calendarName) : await usualCalendarId()
      const found = firstTimes(await find(wanted)).filter((event) => event.calendarId === id)
      // By its id alone, Android deletes no single time of a repeated event, and an iPhone another one than was found.
      const single = await deleteAll(
        found.filter((event) => !isSeries(event)),
        ALONE,
      )
      const whole = await deleteAll(found.filter(isSeries), WITH_LATER_TIMES)
      return { deleted: [...single.deleted, ...whole.deleted], failed: [...single.failed, ...whole.failed] }
    },
    modifyEvent: async ({ oldEvent, newEvent }) => {
      const { notes, startDate, endDate, ...others } = asRecord(newEvent)
      const [start, end] = [startDate, endDate].map((date) => (date === undefined ? date : momentOf(date)))
      const changes = {
        ...others,
        ...(notes !== undefined && { description: notes }),
        ...(start !== undefined && { startDate: start }),
        ...(end !== undefined && { endDate: end }),
      }
      const wanted = asRecord(oldEvent)
      mustBeNamed(wanted)
      const found = firstTimes(await find(wanted))
      // There the plugin forgets the rule, and changes the first times in place of those that were found.
      if (system === 'ios' && !others.recurrence && found.some(isSeries))
        throw new Error('not supported: repeated events')
      for (const event of found) {
        const hasLength = system === 'android' && isSeries(event) && end !== undefined
        const length = hasLength && {
          endDate: undefined,
          duration: lengthOf(start ?? event.startDate, end, event.isAllDay),
        }
        // Of an event that is moved behind its end, the end goes along.
        const isPast = start !== undefined && end === undefined && start > event.endDate && !isSeries(event)
        const moved = isPast && { endDate: start + event.endDate - event.startDate }
        const span = isSeries(event) ? WITH_LATER_TIMES : ALONE
        await Calendar.modifyEvent({ ...changes, ...length, ...moved, id: event.id, span })
      }
      return true
    },
  },
})

interface RepeatedEvent {
  startDate: number
  endDate: number
  recurrence?: unknown
  isAllDay?: unknown
}

async function createWithLength({ startDate, endDate, isAllDay, ...event }: RepeatedEvent): Promise<string> {
  const duration = lengthOf(startDate, endDate, isAllDay)
  if (!isAllDay) return (await Calendar.createEvent({ ...event, startDate, duration })).id
  const { end, ...rule } = asRecord(event.recurrence)
  const recurrence = typeof end === 'number' ? { ...rule, end: dayOf(end) } : rule
  const { id } = await Calendar.createEvent({ ...event, recurrence, startDate: dayOf(startDate), duration })
  // The plugin gives each new event of whole days an end.
  await Calendar.modifyEvent({ id, isAllDay: true })
  return id
}

/** What repeated events have on Android in place of an end. */
function lengthOf(start: number, end: number, isAllDay: unknown): string {
  if (isAllDay) return `P${Math.max(0, dayOf(end) - dayOf(start)) / DAY + 1}D`
  return `P${Math.max(0, Math.round((end - start) / 1000))}S`
}

/** Android keeps whole days as days of the world's time. */
function dayOf(moment: number): number {
  const date = new Date(moment)
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate())
}

/** A repeated event is found once for each time, with the same id. */
function firstTimes(events: readonly CalendarEvent[]): CalendarEvent[] {
  return events.filter(({ id }, index) => events.findIndex((each) => each.id === id) === index)
}

/** Not for one of its times that somebody has changed by itself: deleted with the later ones, it would take the series along. */
function isSeries({ id, masterId, isDetached, isPartOfSeries }: CalendarEvent): boolean {
  return isPartOfSeries === true && !isDetached && (masterId ?? id) === id
}

async function deleteAll(events: readonly CalendarEvent[], span: number): Promise<Deletion> {
  if (events.length === 0) return { deleted: [], failed: [] }
  return (await Calendar.deleteEventsById({ ids: events.map(({ id }) => id), span })).result
}

/** Where events are written that name no calendar. */
async function usualCalendarId(): Promise<string | undefined> {
  return (await Calendar.getDefaultCalendar({ useFallbackCalendar: true })).result?.id
}

async function calendarId(name: unknown): Promise<string> {
  const { result } = await Calendar.listCalendars()
  const found = result.find(({ title }) => title === name)
  if (!found) throw new Error(`There is no calendar ${plainText(name)}`)
  return found.id
}

async function eventsBetween(from: number, to: number): Promise<CalendarEvent[]> {
  const next = from + LONGEST
  if (to < next) return (await Calendar.listEventsInRange({ from, to })).result
  const { result } = await Calendar.listEventsInRange({ from, to: next - 1 })
  // What began before is there already.
  const later = (await eventsBetween(next, to)).filter(({ startDate }) => startDate >= next)
  return [...result, ...later]
}

/** Otherwise everything of the coming year would be changed or deleted. */
function mustBeNamed(event: Parameters): void {
  if (!MARKS.some((name) => event[name])) throw new Error('No event is named')
}

/** Events that have all of these texts. Without an end those of a year, and of all the time until `least`. */
async function find(
  { title, location, notes, startDate, endDate }: Parameters,
  least = 0,
): Promise<CalendarEvent[]> {
  const start = momentOf(startDate)
  const end = endDate ? momentOf(endDate) : Math.max(start + YEAR, least)
  const found = await eventsBetween(start, end)
  const has = (text: string | null, part: unknown): boolean => !part || (text ?? '').includes(plainText(part))
  return found.filter(
    (event) => has(event.title, title) && has(event.location, location) && has(event.description, notes),
  )
}

async function areAll(
  { read, write }: Parameters,
  ask: (options: object) => Promise<{ result: string }>,
): Promise<boolean> {
  const scopes = [...(read || !write ? ['readCalendar'] : []), ...(write ? ['writeCalendar'] : [])]
  for (const scope of scopes) if ((await ask({ scope })).result !== 'granted') return false
  return true
}

/** A date and a time may be parted by a blank. What isn't a date is now. */
export function momentOf(date: unknown): number {
  if (date instanceof Date) return date.getTime()
  const text = plainText(date ?? '')
  const found = [text, `${text.slice(0, 10)}T${text.slice(11)}`].map((each) => Date.parse(each))
  return found.find((time) => !Number.isNaN(time)) ?? Date.now()
}
