// The calendar. Its first columns are the key, the title, the beginning and the end. Others are named after what they set:
// "color", "allDay".

import type { CalendarOptions } from 'fullcalendar'
import { answers, does, given, told } from '../widgetMembers'
import type { Plain } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'
import { CALENDAR_THEMES, CALENDAR_VIEWS } from './calendarViews'

/** Times are local: "2027-03-03T10:00". Those of whole days have no hours. */
export interface CalendarEvent {
  id: string
  title: string
  start: string
  end?: string | null
  allDay?: boolean
  [column: string]: unknown
}

/** Settings under their earlier names. */
export type OldOptions = Readonly<Record<string, unknown>>

export interface EventNotice {
  event: CalendarEvent
  /** The event before it was moved. */
  oldEvent?: CalendarEvent
}

export interface DayNotice {
  start: string
  end?: string
  allDay: boolean
}

export const calendarWidgets = {
  Calendar: {
    tag: 'div',
    words: 'calendar',
    reports: { rows: 'input' },
    properties: {
      calendarView: { own: CALENDAR_VIEWS },
      /** Settings of the calendar's library. */
      calendarOptions: given<Plain<CalendarOptions> | OldOptions>(),
      /** Settings of the events, which may also stand among the others. */
      eventsOptions: given<Plain<CalendarOptions> | OldOptions>(),
      theme: { own: CALENDAR_THEMES },
    },
    events: {
      onDateClick: told<DayNotice>(),
      onSelect: told<DayNotice>(),
      onEventClick: told<EventNotice>(),
      onEventDrop: told<EventNotice>(),
      onEventResize: told<EventNotice>(),
      onUnselect: told<object>(),
      onEventMouseEnter: told<EventNotice>(),
      onEventMouseLeave: told<EventNotice>(),
      onEventDragStart: told<EventNotice>(),
      onEventDragStop: told<EventNotice>(),
      onEventResizeStart: told<EventNotice>(),
      onEventResizeStop: told<EventNotice>(),
      /** Told for each month, week or day that the user comes to. */
      onDatesRender: told<DayNotice>(),
    },
    methods: {
      prev: does(),
      next: does(),
      today: does(),
      goToDate: does<[date: string]>(),
      getDate: answers<string>(),
      addEvent: does<[id: string, title: string, start: string, end?: string, more?: object]>(),
      removeEvents: does<[id: string]>(),
      prevYear: does(),
      nextYear: does(),
      /** "01:00" or { days: 3 }. */
      incrementDate: does<[duration: string | object]>(),
      updateEvent: does<[id: string, changes: Partial<CalendarEvent>]>(),
      /** Without a filter it answers all events. */
      searchEvents: answers<CalendarEvent[], [filter?: Partial<CalendarEvent>]>(),
      select: does<[range: DayNotice]>(),
      unselect: does(),
      scrollToTime: does<[duration: string]>(),
      changeView: does<[view: (typeof CALENDAR_VIEWS)[number]]>(),
      changeTheme: does<[theme: (typeof CALENDAR_THEMES)[number]]>(),
      updateSize: does(),
      /** Opens the panel of options on the development page. */
      showEditor: does(),
      render: does(),
    },
  },
} as const satisfies WidgetRows
