// The calendar.

import '../kit/shared'
import type { Client } from '../../widget'
import { CalendarWidget } from './calendar'

export function installCalendar({ widgets }: Client): void {
  widgets.register('Calendar', CalendarWidget)
}
