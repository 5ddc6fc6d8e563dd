// The calendar's library. It is loaded when the first calendar is seen.

import { Calendar } from 'fullcalendar'
import type { CalendarOptions, LocaleInput } from 'fullcalendar'
import days from 'fullcalendar/daygrid'
import interaction from 'fullcalendar/interaction'
import list from 'fullcalendar/list'
import italian from 'fullcalendar/locales/it'
import theme from 'fullcalendar/themes/classic'
import times from 'fullcalendar/timegrid'
import { addSheet } from '../../browser/sheet'
import css from './calendar.scss?inline'

addSheet(css)

/** English is the library's own. */
let locales: LocaleInput[] = [
  // A screen reader's name for the hours of a day, which the library's texts lack.
  { ...italian, timedText: 'Con orario' },
]
let hasAll = false

const language = (): string => document.documentElement.lang || 'it'

/** Brings the texts for the language of the page. */
export async function bringTexts(): Promise<void> {
  if (hasAll || /^(it|en)\b/.test(language())) return
  const others = (await import('fullcalendar/locales-all')).default
  locales = [...others.filter(({ code }) => code !== 'it'), ...locales]
  hasAll = true
}

export function createCalendar(node: HTMLElement, settings: CalendarOptions): Calendar {
  const calendar = new Calendar(node, {
    plugins: [days, times, list, interaction, theme],
    locales,
    locale: language(),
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

/** The user may choose another language while he sees the calendar. */
export function followLanguage(calendar: Calendar): MutationObserver {
  const observer = new MutationObserver(() => {
    translate(calendar).catch((error: unknown) => {
      console.error('The texts of a calendar did not load:', error)
    })
  })
  observer.observe(document.documentElement, { attributeFilter: ['lang'] })
  return observer
}

async function translate(calendar: Calendar): Promise<void> {
  await bringTexts()
  calendar.setOption('locales', locales)
  calendar.setOption('locale', language())
}
