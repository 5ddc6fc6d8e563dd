/*
 * Checks what readSettings makes of a toolbar: earlier names for ends and views are replaced,
 * right-to-left swaps the ends, and false stays false.
 */
import { expect, test } from 'vitest'
import { readSettings } from './settings'

test.each([
  [
    { header: { left: 'prev', right: 'month,agendaWeek' } },
    { start: 'prev', center: '', end: 'dayGridMonth,timeGridWeek' },
  ],
  [
    { isRTL: true, header: { left: 'today', center: 'title' } },
    { start: '', center: 'title', end: 'today' },
  ],
  [{ headerToolbar: { end: 'today' } }, { start: '', center: '', end: 'today' }],
  [{ header: false }, false],
])('of %j the toolbar is %j', (given, toolbar) => {
  expect(readSettings(given).headerToolbar).toEqual(toolbar)
})
