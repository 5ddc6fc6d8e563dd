// The calendar's library. It is loaded when the first calendar is seen.

import { Calendar } from 'fullcalendar'
import type { CalendarOptions } from 'fullcalendar'
import days from 'fullcalendar/daygrid'
import interaction from 'fullcalendar/interaction'
import list from 'fullcalendar/list'
import italian from 'fullcalendar/locales/it'
import theme from 'fullcalendar/themes/classic'
import times from 'fullcalendar/timegrid'
import { addSheet } from '../../browser/sheet'
import css from './calendar.scss?inline'

addSheet(css)

export function createCalendar(node: HTMLElement, settings: CalendarOptions): Calendar {
  const calendar = new Calendar(node, {
    plugins: [days, times, list, interaction, theme],
    // A screen reader's name for the hours of a day, which the library's texts lack.
    locales: [{ ...italian, timedText: 'Con orario' }],
    locale: document.documentElement.lang || 'it',
    height: '100%',
    initialView: 'dayGridMonth',
    headerToolbar: { start: 'prev,next', center: 'title', end: 'today' },
    dayMaxEvents: true,
    // Lets people who use keys open events, too.
    eventInteractive: Boolean(settings.eventClick),
    ...settings,
  })
  calendar.render()
  return calendar
}
