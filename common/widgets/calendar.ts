// The calendar. Its first columns are the key, the title, the beginning and the end. Others are named after what they set:
// "color", "allDay".

import type { CalendarOptions } from 'fullcalendar'
import type { ClickEvent } from '../events'
import { answers, does, given, told } from '../widgetMembers'
import type { Plain } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'
import { CALENDAR_THEMES, CALENDAR_VIEWS } from './calendarViews'

/** The key of a row. */
type Key = string | number

/** Times are local: "2027-03-03T10:00". Those of whole days have no hours. */
export interface CalendarEvent {
  id: Key
  title: string
  start: string
  end?: string | null
  allDay?: boolean
  [column: string]: unknown
}

/** Settings under their earlier names. */
export type OldOptions = Readonly<Record<string, unknown>>

/** What is shown: "marzo 2027", and its first day and that after its last, without and with those of other months. */
export interface CalendarView {
  type: string
  title: string
  currentStart: string
  currentEnd: string
  activeStart: string
  activeEnd: string
}

export interface CalendarNotice {
  calendarView: CalendarView
  /** Where the user has pointed. */
  jsEvent?: ClickEvent
}

/** How far something was moved. */
export interface CalendarDistance {
  years: number
  months: number
  days: number
  milliseconds: number
}

export interface EventNotice extends CalendarNotice {
  event: CalendarEvent
  /** The event before it was moved. */
  oldEvent?: CalendarEvent
  delta?: CalendarDistance
  startDelta?: CalendarDistance
  endDelta?: CalendarDistance
}

export interface Days {
  start: string
  end?: string
  allDay: boolean
}

export interface DayNotice extends CalendarNotice, Days {}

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
      onUnselect: told<CalendarNotice>(),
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
      addEvent: does<[id: Key, title: string, start: string, end?: string, more?: object]>(),
      removeEvents: does<[id: Key]>(),
      prevYear: does(),
      nextYear: does(),
      /** "01:00" or { days: 3 }. */
      incrementDate: does<[duration: string | object]>(),
      /** Changes may have the names of the list's columns. */
      updateEvent: does<[id: Key, changes: Partial<CalendarEvent>]>(),
      /** Without a filter it answers all events. */
      searchEvents: answers<CalendarEvent[], [filter?: Partial<CalendarEvent>]>(),
      select: does<[range: Days]>(),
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
