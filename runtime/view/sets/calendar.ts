/*
 * Builds the calendar set from its common table and exports its one widget by name.
 */
import { calendarWidgets } from '../../../common/widgets/calendar'
import { widgetSet } from './widgetSet'

export const { calendar } = widgetSet(calendarWidgets)
