// Shows the rows of a list as events. What the user or the application side changes here is reported as a change of the
// row; the list answers with its new rows, and those are shown.

import type { Calendar, CalendarOptions, EventApi } from 'fullcalendar'
import { plainText } from '../../../common/texts'
import { calendarWidgets } from '../../../common/widgets/calendar'
import type { CalendarEvent, DayNotice, EventNotice } from '../../../common/widgets/calendar'
import { isScriptAddress } from '../../widget'
import { create } from '../kit/create'
import type { Rows } from '../kit/rows'
import { readSettings, showTheme } from './settings'
import { editorMethods, wrappedWidget } from '../kit/wrappedWidget'
import type { Wrapped } from '../kit/wrappedWidget'

/** What the first columns are, whatever their names. */
const FIRST = ['id', 'title', 'start', 'end']

export interface CalendarSettings extends CalendarOptions {
  theme?: string
}

/** The library can change every setting while the calendar stands, but take none away. */
function change(calendar: Calendar, { initialView, theme, ...options }: CalendarSettings): boolean {
  if (Object.values(options).includes(null)) return false
  if (theme !== undefined) showTheme(calendar.el, theme)
  const { initialDate = null } = options
  const isNewDate = initialDate !== null && initialDate !== calendar.getOption('initialDate')
  for (const [name, value] of Object.entries(options))
    calendar.setOption(name as keyof CalendarOptions, value as never)
  if (initialView) calendar.changeView(initialView)
  if (isNewDate) calendar.gotoDate(initialDate)
  return true
}

export const CalendarWidget = wrappedWidget<typeof calendarWidgets.Calendar, Calendar, CalendarSettings>(
  calendarWidgets.Calendar,
  {
    async load() {
      const { createCalendar } = await import('./library')
      return (node, { theme, ...settings }, element) => {
        // The library takes up what an earlier calendar has left in its node, even if that has failed.
        const place = create('div')
        place.style.height = '100%'
        node.replaceChildren(place)
        showTheme(place, theme)
        return createCalendar(place, { ...settings, ...reports(element) })
      }
    },
    destroy: (calendar) => calendar.destroy(),
    live: change,
    settings: {
      calendarView: (initialView) => ({ initialView }),
      calendarOptions: readSettings,
      eventsOptions: readSettings,
      theme: (theme) => ({ theme }),
    },
    rows: (rows) => ({ events: eventsOf(rows) }),
    events: {
      onDateClick: 'dateClick',
      onSelect: 'select',
      onEventClick: 'eventClick',
      onEventDrop: 'eventDrop',
      onEventResize: 'eventResize',
      onUnselect: 'unselect',
      onEventMouseEnter: 'eventMouseEnter',
      onEventMouseLeave: 'eventMouseLeave',
      onEventDragStart: 'eventDragStart',
      onEventDragStop: 'eventDragStop',
      onEventResizeStart: 'eventResizeStart',
      onEventResizeStop: 'eventResizeStop',
      onDatesRender: 'datesSet',
    },
    notice: ({ event, oldEvent, dateStr, startStr, endStr, allDay }: Info): EventNotice | DayNotice =>
      event
        ? { event: recordOf(event), ...(oldEvent && { oldEvent: recordOf(oldEvent) }) }
        : { start: local(dateStr ?? startStr), ...(endStr && { end: local(endStr) }), allDay },
    methods: {
      prev: (calendar) => calendar.prev(),
      next: (calendar) => calendar.next(),
      today: (calendar) => calendar.today(),
      goToDate: (calendar, date) => calendar.gotoDate(date),
      getDate: (calendar) => local(calendar.formatIso(calendar.getDate())),
      addEvent: (calendar, id, title, start, end, more) =>
        void calendar.addEvent({ id, title, start, end, ...withoutScript(more) }, true),
      removeEvents: (calendar, id) => calendar.getEventById(id)?.remove(),
      prevYear: (calendar) => calendar.prevYear(),
      nextYear: (calendar) => calendar.nextYear(),
      incrementDate: (calendar, duration) => calendar.incrementDate(duration),
      updateEvent: (calendar, id, changes) => updateEvent(calendar.getEventById(id), changes),
      searchEvents: (calendar, filter) => findEvents(calendar, filter),
      select: (calendar, range) => calendar.select(range),
      unselect: (calendar) => calendar.unselect(),
      scrollToTime: (calendar, duration) => calendar.scrollToTime(duration),
      changeView: (calendar, view) => calendar.changeView(view),
      changeTheme: (calendar, theme) => showTheme(calendar.el, theme),
      updateSize: (calendar) => calendar.render(),
      render: (calendar) => calendar.render(),
      ...editorMethods,
    },
  },
)

interface Info extends DayNotice {
  event?: EventApi
  oldEvent?: EventApi
  dateStr?: string
  startStr: string
  endStr?: string
}

function updateEvent(event: EventApi | null, { start, end, ...others }: Partial<CalendarEvent>): void {
  if (!event) return
  if (start !== undefined) event.setStart(start)
  if (end !== undefined) event.setEnd(end)
  for (const [name, value] of Object.entries(withoutScript(others))) {
    if (name in event.extendedProps) event.setExtendedProp(name, value)
    else event.setProp(name, value)
  }
}

function findEvents(
  calendar: Calendar,
  { id, title, start, end }: Partial<CalendarEvent> = {},
): CalendarEvent[] {
  const isAt = (date: Date | null, wanted: string | null | undefined): boolean =>
    wanted === undefined || date?.getTime() === new Date(wanted ?? '').getTime()
  return calendar
    .getEvents()
    .filter(
      (event) =>
        (id === undefined || event.id === id) &&
        (title === undefined || event.title === title) &&
        isAt(event.start, start) &&
        isAt(event.end, end),
    )
    .map(recordOf)
}

function eventsOf({ columns, rows }: Rows): CalendarOptions['events'] {
  return rows.map((row) => {
    const values = row.map((value, place) => [FIRST[place] ?? columns[place], value])
    return withoutScript(
      Object.fromEntries(values.filter(([, value]) => value !== null && value !== undefined)),
    )
  })
}

/** A tap on an event opens its address, which a stranger can have typed. */
function withoutScript(event: object = {}): Record<string, unknown> {
  const { url, ...others } = event as Record<string, unknown>
  return url === undefined || isScriptAddress(plainText(url ?? '')) ? others : { ...others, url }
}

/** Tells the list of each change, by the names of its columns. */
function reports(element: Wrapped): CalendarOptions {
  const { rows } = element
  const nameOf = (field: string): string => rows.columns[FIRST.indexOf(field)] ?? field
  const tell = (name: string, event: EventApi): void => {
    const { id, ...record } = recordOf(event)
    const data = Object.fromEntries(Object.entries(record).map(([field, value]) => [nameOf(field), value]))
    const key = { [nameOf('id')]: id }
    element.sendEvent('chgData', { name, filter: key, data: name === 'insert' ? { ...key, ...data } : data })
  }
  return {
    eventAdd: ({ event }) => tell('insert', event),
    eventChange: ({ event }) => tell('update', event),
    eventRemove: ({ event }) => tell('delete', event),
  }
}

function recordOf({ id, title, startStr, endStr, allDay, extendedProps }: EventApi): CalendarEvent {
  return { ...extendedProps, id, title, start: local(startStr), end: endStr ? local(endStr) : null, allDay }
}

/** The time as the user's clocks show it: without the difference to that of Greenwich. */
const local = (time: string): string => time.replace(/(T.*)([+-]\d\d:\d\d|Z)$/, '$1')
