// The calendar.

import '../kit/shared'
import { calendarWidgets } from '../../../common/widgets/calendar'
import type { Client } from '../../widget'
import { registerRows } from '../kit/tableWidgets'
import { CalendarWidget } from './calendar'

/**
 * Hands the client the shared calendar rows, with the class that serves the one under the name
 * Calendar.
 */
export function installCalendar(client: Client): void {
  registerRows(client, calendarWidgets, { Calendar: CalendarWidget })
}
