// The calendar. Its first columns are the key, the title, the beginning and the end. Others are named after what they set:
// "color", "allDay".

import type { CalendarOptions } from 'fullcalendar'
import { answers, does, given, told } from '../widgetMembers'
import type { Plain } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'
import { CALENDAR_VIEWS } from './calendarViews'

/** Times are local: "2027-03-03T10:00". Those of whole days have no hours. */
export interface CalendarEvent {
  id: string
  title: string
  start: string
  end?: string | null
  allDay?: boolean
  [column: string]: unknown
}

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
      calendarOptions: given<Plain<CalendarOptions>>(),
    },
    events: {
      onDateClick: told<DayNotice>(),
      onSelect: told<DayNotice>(),
      onEventClick: told<EventNotice>(),
      onEventDrop: told<EventNotice>(),
      onEventResize: told<EventNotice>(),
    },
    methods: {
      prev: does(),
      next: does(),
      today: does(),
      goToDate: does<[date: string]>(),
      getDate: answers<string>(),
      addEvent: does<[id: string, title: string, start: string, end?: string, more?: object]>(),
      removeEvents: does<[id: string]>(),
    },
  },
} as const satisfies WidgetRows
