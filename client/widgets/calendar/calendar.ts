// Shows the rows of a list as events. What the user or the application side changes here is reported as a change of the
// row; the list answers with its new rows, and those are shown.

import type { Calendar, CalendarOptions, EventApi, ViewApi } from 'fullcalendar'
import type { ClickEvent } from '../../../common/events'
import { nextTurn } from '../../../common/turns'
import { calendarWidgets } from '../../../common/widgets/calendar'
import type { DayNotice, EventNotice } from '../../../common/widgets/calendar'
import { create } from '../kit/create'
import { eventsOf, fieldsOf, findEvents, local, nowIn, readEvent, recordOf, tell } from './events'
import { readSettings, showTheme } from './settings'
import { editorMethods, wrappedWidget } from '../kit/wrappedWidget'
import type { Wrapped } from '../kit/wrappedWidget'

export interface CalendarSettings extends CalendarOptions {
  theme?: string
}

/** What tells each calendar of another language of the page. */
const languages = new WeakMap<Calendar, MutationObserver>()

/** The calendars on which somebody is just moving an event, each with what has to wait for the end of that. */
const moves = new WeakMap<Calendar, (() => void)[]>()

/** With new rows in between, the library would show the event in its new place and tell nobody. */
function followMoves(calendar: Calendar): Calendar {
  for (const kind of ['eventDrag', 'eventResize'] as const) {
    calendar.on(`${kind}Start`, () => moves.set(calendar, []))
    calendar.on(`${kind}Stop`, () => {
      const waiting = moves.get(calendar) ?? []
      moves.delete(calendar)
      for (const goOn of waiting) nextTurn(goOn)
    })
  }
  return calendar
}

/** The library tells of a new place before it tells of the change. The screen hears of it when the row has changed. */
function inOrder(settings: CalendarOptions): CalendarOptions {
  const later = (['eventDrop', 'eventResize'] as const).flatMap((name) => {
    const tellScreen = settings[name] as ((info: unknown) => void) | undefined
    return tellScreen ? [[name, (info: unknown) => queueMicrotask(() => tellScreen(info))]] : []
  })
  return { ...settings, ...Object.fromEntries(later) }
}

/** The library can change every setting while the calendar stands, but take none away. */
function change(calendar: Calendar, { initialView, theme, ...options }: CalendarSettings): boolean {
  if (Object.values(options).includes(null)) return false
  if (theme !== undefined) showTheme(calendar.el, theme)
  const { initialDate = null } = options
  const isNewDate = initialDate !== null && initialDate !== calendar.getOption('initialDate')
  for (const [name, value] of Object.entries(inOrder(options)))
    calendar.setOption(name as keyof CalendarOptions, value as never)
  if (initialView) calendar.changeView(initialView)
  if (isNewDate) calendar.gotoDate(initialDate)
  return true
}

export const CalendarWidget = wrappedWidget<typeof calendarWidgets.Calendar, Calendar, CalendarSettings>(
  calendarWidgets.Calendar,
  {
    async load() {
      const { bringTexts, createCalendar, followLanguage } = await import('./library')
      await bringTexts()
      return (node, { theme, ...settings }, element) => {
        // The library takes up what an earlier calendar has left in its node, even if that has failed.
        const place = create('div')
        place.style.height = '100%'
        node.replaceChildren(place)
        showTheme(place, theme)
        const calendar = createCalendar(place, {
          now: () => nowIn(element.rows.zone),
          ...inOrder(settings),
          eventChange({ event }) {
            const { id, start, end, allDay } = recordOf(element, event)
            tell(element, 'update', id, { start, end, allDay })
          },
        })
        if (!settings.locale) languages.set(calendar, followLanguage(calendar))
        return followMoves(calendar)
      }
    },
    destroy(calendar) {
      languages.get(calendar)?.disconnect()
      calendar.destroy()
    },
    live: change,
    isBusy(calendar, goOn) {
      moves.get(calendar)?.push(goOn)
      return moves.has(calendar)
    },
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
    notice,
    methods: {
      prev: (calendar) => calendar.prev(),
      next: (calendar) => calendar.next(),
      today: (calendar) => calendar.today(),
      goToDate: (calendar, date) => calendar.gotoDate(date),
      getDate: (calendar) => local(calendar.formatIso(calendar.getDate())),
      addEvent(calendar, id, title, start, end, more) {
        if (!id || !title || !start) return
        const event = { id, title, start, end, ...more }
        if (calendar.addEvent(readEvent(event), true)) tell(this, 'insert', id, event)
      },
      removeEvents(calendar, id) {
        const event = calendar.getEventById(String(id))
        if (!event) return
        event.remove()
        tell(this, 'delete', id)
      },
      prevYear: (calendar) => calendar.prevYear(),
      nextYear: (calendar) => calendar.nextYear(),
      incrementDate: (calendar, duration) => calendar.incrementDate(duration),
      updateEvent(calendar, id, changes) {
        const event = calendar.getEventById(String(id))
        if (!event) return
        const fields = fieldsOf(this.rows, changes)
        const { allDay: _, ...present } = recordOf(this, event)
        event.remove()
        calendar.addEvent(readEvent({ ...present, ...fields }), true)
        tell(this, 'update', id, fields)
      },
      searchEvents(calendar, filter) {
        return findEvents(this, calendar, filter ?? {})
      },
      select: (calendar, range) => calendar.select(range),
      unselect: (calendar) => calendar.unselect(),
      scrollToTime: (calendar, duration) => calendar.scrollToTime(duration),
      changeView: (calendar, view) => view && calendar.changeView(view),
      changeTheme: (calendar, theme) => showTheme(calendar.el, theme),
      updateSize: (calendar) => calendar.render(),
      render: (calendar) => calendar.render(),
      ...editorMethods,
    },
  },
)

interface Info extends Omit<EventNotice, 'calendarView' | 'event' | 'jsEvent' | 'oldEvent'> {
  view: ViewApi
  jsEvent?: Event | null
  event?: EventApi
  oldEvent?: EventApi
  allDay?: boolean
  dateStr?: string
  startStr?: string
  endStr?: string
}

/** The library's own objects can't leave the page. */
function notice(info: Info, element: Wrapped): Partial<EventNotice & DayNotice> {
  const { view, jsEvent, event, oldEvent, allDay, delta, startDelta, endDelta } = info
  const { dateStr, startStr = dateStr, endStr } = info
  const day = (date: Date): string => view.calendar.formatIso(date, true)
  return {
    ...(event && { event: recordOf(element, event) }),
    ...(oldEvent && { oldEvent: recordOf(element, oldEvent) }),
    ...(startStr && { start: local(startStr), allDay }),
    ...(endStr && { end: local(endStr) }),
    ...(delta && { delta }),
    ...(startDelta && { startDelta }),
    ...(endDelta && { endDelta }),
    ...(jsEvent && { jsEvent: element.saveEvent(jsEvent) as ClickEvent }),
    calendarView: {
      type: view.type,
      title: view.title,
      currentStart: day(view.currentStart),
      currentEnd: day(view.currentEnd),
      activeStart: day(view.activeStart),
      activeEnd: day(view.activeEnd),
    },
  }
}
