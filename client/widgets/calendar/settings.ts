// Settings as screens may write them: under the library's earlier names, and as a text.

import type { CalendarOptions } from 'fullcalendar'
import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { givenRecord } from '../kit/givenRecord'

/**
 * Two earlier names can lead to the same new one, as axisFormat and slotLabelFormat do. If both
 * are given, the later entry wins.
 */
const NEW_NAMES: Readonly<Record<string, string>> = {
  axisFormat: 'slotHeaderFormat',
  defaultDate: 'initialDate',
  defaultView: 'initialView',
  eventBackgroundColor: 'eventColor',
  eventLimit: 'dayMaxEvents',
  eventLimitClick: 'moreLinkClick',
  eventTextColor: 'eventContrastColor',
  footer: 'footerToolbar',
  header: 'headerToolbar',
  lang: 'locale',
  maxTime: 'slotMaxTime',
  minTime: 'slotMinTime',
  selectHelper: 'selectMirror',
  slotLabelFormat: 'slotHeaderFormat',
  timeFormat: 'eventTimeFormat',
}

const NEW_VIEWS: ReadonlyMap<unknown, string> = new Map([
  ['month', 'dayGridMonth'],
  ['basicWeek', 'dayGridWeek'],
  ['basicDay', 'dayGridDay'],
  ['agendaWeek', 'timeGridWeek'],
  ['agendaDay', 'timeGridDay'],
])

/** Formats of times, which can be texts: "H:mm", "h(:mm)a". */
const TIME_FORMATS = new Set(['eventTimeFormat', 'slotHeaderFormat'])

const TOOLBARS = new Set(['headerToolbar', 'footerToolbar'])

/** Colours of each theme: the events, the page behind them and its texts. */
const THEMES: Readonly<Record<string, readonly [event: string, page?: string, text?: string]>> = {
  cerulean: ['#2077ac'],
  cosmo: ['#1f6cc0'],
  cyborg: ['#1a7fae', '#060606', '#e4e4e4'],
  darkly: ['#375a7f', '#222', '#fff'],
  flatly: ['#2c3e50'],
  litera: ['#326cc0'],
  lumen: ['#0f6f96'],
  minty: ['#2f7d68'],
  sketchy: ['#333'],
  slate: ['#5a636b', '#272b30', '#ddd'],
  solar: ['#8a6800', '#002b36', '#e0e6e6'],
}

/**
 * Renames each key first and then reads its value by the new name, so settings under earlier and
 * present names are treated alike. What yields no record gives no settings.
 */
export function readSettings(given: unknown): CalendarOptions {
  const record = givenRecord(given)
  if (!record) return {}
  // These two don't reach the library under their own names: isRTL returns below as the direction,
  // and the theme is dropped here.
  const { isRTL, theme: _, ...options } = record
  const named = Object.entries(options).map(([given, value]) => {
    // Only the table's own keys count; a plain lookup would also find inherited ones, such as
    // "constructor".
    const name = Object.hasOwn(NEW_NAMES, given) ? NEW_NAMES[given]! : given
    if (TIME_FORMATS.has(name) && typeof value === 'string') return [name, readTimeFormat(value)]
    // A toolbar that is no record, such as false, passes unchanged.
    if (TOOLBARS.has(name) && isRecord(value))
      return [name, readToolbar(value, isRTL === true || options.direction === 'rtl')]
    return [name, name === 'initialView' ? (NEW_VIEWS.get(value) ?? value) : value]
  })
  // Spread last, so a given isRTL overrides a direction among the options.
  return { ...Object.fromEntries(named), ...(isRTL !== undefined && { direction: isRTL ? 'rtl' : 'ltr' }) }
}

/** Their ends were called left and right. Views stand among the buttons. */
function readToolbar({ left, right, ...present }: Record<string, unknown>, isRTL: boolean): object {
  // Left and right are fixed sides, while start and end follow the direction of reading. From
  // right to left, a left of "today" therefore becomes the end.
  const [start = '', end = ''] = isRTL ? [right, left] : [left, right]
  // Present names come last and win over the earlier ones.
  const parts = Object.entries({ start, center: '', end, ...present })
  const named = (words: unknown): string =>
    plainText(words).replace(/\w+/g, (word) => NEW_VIEWS.get(word) ?? word)
  return Object.fromEntries(parts.map(([place, words]) => [place, named(words)]))
}

/**
 * "h(:mm)a" gives a numeric hour, minutes that vanish when zero, and a 12-hour clock. "HH:mm"
 * gives two digits, constant minutes and 24 hours, since only a small h means 12.
 */
function readTimeFormat(text: string): object {
  return {
    hour: /hh/i.test(text) ? '2-digit' : 'numeric',
    ...(text.includes('mm') && { minute: '2-digit', omitZeroMinute: text.includes('(:mm)') }),
    hour12: text.includes('h'),
  }
}

export function showTheme({ style }: HTMLElement, theme: unknown): void {
  const known = typeof theme === 'string' && Object.hasOwn(THEMES, theme) ? THEMES[theme] : undefined
  // A theme with one colour, such as cosmo, gets the page and text defaults; darkly brings all
  // three.
  const [event, page = '#fff', text = '#222'] = known ?? ['', '', '']
  const colours = {
    '--fc-classic-event': event,
    '--fc-classic-event-contrast': event && '#fff',
    '--fc-classic-background': page,
    '--fc-classic-foreground': text,
    background: page,
    color: text,
  }
  // Custom properties, whose names begin with two dashes, can't be set by plain assignment to the
  // style.
  for (const [name, value] of Object.entries(colours)) style.setProperty(name, value)
}
