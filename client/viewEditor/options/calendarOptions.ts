// The options of a calendar. Those that a screen has under earlier names appear under the present ones.

import type { CalendarOptions } from 'fullcalendar'
import { CALENDAR_VIEWS } from '../../../common/widgets/calendarViews'
import { readSettings } from '../../widgets/calendar/settings'
import { Draft } from './draft'
import type { WidgetOption, Section } from './panel'
import type { WidgetEditor } from './widgetEditors'

/** With its usual value, and the words that it can be. */
type Row = readonly [name: OptionName, usual: unknown, choices?: readonly string[]]
/**
 * The part before the dot has to be an option of the library, while the part behind it can be any
 * text, so type checks find a misspelling only in the first.
 */
type OptionName = keyof CalendarOptions | `${keyof CalendarOptions}.${string}`

const FIRST_VIEW = 'dayGridMonth'
/**
 * 'timeGridWeek' fits and 'dayGridMonth' doesn't, so the agenda tab stands only beside views whose
 * name begins like this.
 */
const HOURS = /^timeGrid/

/**
 * The panel keeps this order. Where nothing is set, the type of the usual value picks the field: a
 * checkbox for true or false, a number field for a number, a text with commas for a list. Choices
 * give a select.
 */
const calendarRows: Readonly<Record<string, readonly Row[]>> = {
  'General display': [
    ['headerToolbar.start', 'prev,next'],
    ['headerToolbar.center', 'title'],
    ['headerToolbar.end', 'today'],
    ['firstDay', 1],
    ['direction', 'ltr', ['ltr', 'rtl']],
    ['weekends', true],
    ['hiddenDays', []],
    ['fixedWeekCount', true],
    ['weekNumbers', false],
    ['weekNumberCalculation', 'local', ['local', 'ISO']],
    ['businessHours', false],
    ['height', '100%'],
    ['contentHeight', 'auto'],
    ['aspectRatio', 1.35],
    ['dayMaxEvents', true],
    ['moreLinkClick', 'popover', ['popover', 'week', 'day', ...CALENDAR_VIEWS]],
  ],
  Views: [['initialView', FIRST_VIEW, CALENDAR_VIEWS]],
  'Current Date': [['initialDate', '']],
  'Text/Time Customization': [
    ['locale', 'it', ['it', 'en']],
    ['eventTimeFormat.hour', 'numeric', ['numeric', '2-digit']],
    ['eventTimeFormat.minute', '2-digit', ['numeric', '2-digit']],
    ['eventTimeFormat.hour12', false],
  ],
  Selection: [
    ['selectable', false],
    ['selectMirror', false],
    ['unselectAuto', true],
    ['unselectCancel', ''],
    ['selectOverlap', true],
    ['selectConstraint', ''],
  ],
}

const eventRows: Readonly<Record<string, readonly Row[]>> = {
  'Event Rendering': [
    ['eventColor', ''],
    ['eventContrastColor', ''],
    ['nextDayThreshold', '00:00:00'],
  ],
  'Event Dragging & Resizing': [
    ['editable', false],
    ['eventOverlap', true],
  ],
}

const agendaRows: Readonly<Record<string, readonly Row[]>> = {
  'Agenda Options': [
    ['allDaySlot', true],
    ['allDayText', ''],
    ['slotDuration', '00:30:00'],
    ['snapDuration', '00:30:00'],
    ['scrollTime', '06:00:00'],
    ['slotMinTime', '00:00:00'],
    ['slotMaxTime', '24:00:00'],
    ['slotEventOverlap', true],
  ],
}

export const calendarEditor: WidgetEditor = ({ propertyOf, change }) => {
  const options = readSettings(propertyOf('calendarOptions'))
  // The widget's own property wins over the view in its options. Only null and undefined lead on
  // to the next one.
  const initialView = propertyOf('calendarView') ?? options.initialView ?? FIRST_VIEW
  const calendar = new Draft({ ...options, initialView })
  // The calendar's options stand behind the event options: with editable true there and nothing
  // here, the row shows true, but settings doesn't contain it unless somebody edits the row.
  const events = new Draft({ ...readSettings(propertyOf('eventsOptions')) }, { ...options })
  return {
    component: 'FullCalendar',
    help: 'https://fullcalendar.io/docs',
    // Runs again whenever the panel draws its tabs, which a change of a select causes. Choosing
    // 'timeGridWeek' as the initial view thus brings the agenda tab at once.
    tabs: () => [
      {
        id: 'fullcalendar-calendar-options',
        label: 'Calendar options',
        draft: () => calendar,
        sections: () => sectionsOf(calendarRows),
      },
      {
        id: 'fullcalendar-event-options',
        label: 'Event options',
        draft: () => events,
        sections: () => sectionsOf(eventRows),
      },
      ...(HOURS.test(String(calendar.get('initialView', '')))
        ? [
            {
              id: 'fullcalendar-agenda-options',
              label: 'Agenda options',
              // Shares the draft of the event options, so edits made here are saved with them,
              // even when another view has since taken the tab away.
              draft: () => events,
              sections: () => sectionsOf(agendaRows),
            },
          ]
        : []),
    ],
    confirm() {
      // Has to run before settings is read, since that builds a new object from the edits made so
      // far.
      completeRecords(calendar)
      const { initialView: view, ...settings } = calendar.settings
      change('cst_calendarOptions', textOf(settings))
      change('cst_eventsOptions', textOf(events.settings))
      change('cst_view', view)
    },
  }
}

/** The library takes records whole, so what stands beside an edited field goes with it as it is shown. */
function completeRecords(draft: Draft): void {
  // Once eventTimeFormat.hour is edited, minute and hour12 are set as well, to '2-digit' and false
  // if nothing else is known. A name without a dot has no field and is passed over.
  for (const [name, usual] of Object.values(calendarRows).flat()) {
    const [record, field] = name.split('.')
    if (field && draft.isEdited(new RegExp(`^${record}\\.`))) draft.set(name, draft.get(name, usual))
  }
}

/** Null takes a setting away. The calendar keeps those that a record doesn't name. */
const textOf = (settings: object): string => JSON.stringify(settings, (_, value: unknown) => value ?? null)

function sectionsOf(rows: Readonly<Record<string, readonly Row[]>>): Section[] {
  return Object.entries(rows).map(([title, options]) => ({
    title,
    options: options.map(([name, usual, choices]): WidgetOption => ({
      name,
      usual,
      ...(choices && { choices }),
    })),
  }))
}
