/*
 * Calls the calendar operations as an app would, against a played phone, and checks both the
 * answers and what the phone was asked. The plugin's methods are played by small functions, and
 * `phone.asked` keeps the calls in their order, so many checks look at the last entry and depend
 * on the steps before them. The first test runs through creating, deleting, finding and changing
 * with one set of events. The other two open the phone as an iPhone, for repeated events and for
 * long ranges.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { callPlugin } from '../../test/support/launcherPages'
import { nothing, pluginPhones } from '../../test/support/pluginPhones'
import { momentOf } from './calendar'

const { open } = pluginPhones()

test('events of the calendar are found by their texts, and dates may be written with a blank', async () => {
  const events = [
    { id: '1', title: 'Cena', location: 'Da Gino', description: null, calendarId: 'c' },
    { id: '2', title: 'Cena', location: 'A casa', description: null, calendarId: 'c' },
    // Another calendar, which may belong to the family.
    { id: '5', title: 'Cena', location: 'Da Gino', description: null, calendarId: 'd' },
    ...[1, 8].map((day) => ({
      id: '4',
      title: 'Corso',
      startDate: Date.UTC(2026, 0, day),
      calendarId: 'c',
      isPartOfSeries: true,
    })),
    // One time that somebody has changed by itself.
    {
      id: '6',
      masterId: '7',
      title: 'Dentista',
      startDate: 0,
      endDate: 60_000,
      calendarId: 'c',
      isPartOfSeries: true,
    },
  ]
  const { phone, app } = await open({
    CapacitorCalendar: {
      // The range is ignored here, so the adapter's own comparison of texts and calendars decides
      // what is found.
      listEventsInRange: () => ({ result: events }),
      getDefaultCalendar: () => ({ result: { id: 'c' } }),
      deleteEventsById: ({ ids }: { ids?: string[] }) => ({ result: { deleted: ids, failed: [] } }),
      createEvent({ duration, endDate, isAllDay }: Record<string, unknown>) {
        // The plugin gives whole days an end.
        if (duration && (endDate || isAllDay)) throw new Error('Cannot have both DTEND and DURATION')
        return { id: '3' }
      },
      modifyEvent: nothing,
    },
  })
  const weekly = {
    recurrence: { frequency: 'weekly' },
    recurrenceEndDate: '2026-12-24',
    startDate: '2026-01-02 20:00',
    endDate: '2026-01-02 21:00',
  }
  await callPlugin(app, 'calendar', 'createEvent', { options: weekly })
  const written = phone.asked.at(-1)?.options
  // From 20:00 to 21:00 are 3600 seconds. The end of the rule is a date without a time, which
  // JavaScript reads as midnight in UTC.
  expect(written).toMatchObject({
    recurrence: { frequency: 'weekly', end: Date.UTC(2026, 11, 24) },
    duration: 'P3600S',
  })
  await callPlugin(app, 'calendar', 'createEvent', { options: { startDate: '2026-01-02 20:00' } })
  // A date with a time but no zone is local, so this is built without `Date.UTC`. The missing end
  // falls back to the start.
  const evening = new Date(2026, 0, 2, 20).getTime()
  expect(phone.asked.at(-1)?.options).toMatchObject({ startDate: evening, endDate: evening })
  const holidays = { ...weekly, startDate: '2026-08-01 00:00', endDate: '2026-08-02 00:00', isAllDay: true }
  expect(await callPlugin(app, 'calendar', 'createEvent', { options: holidays })).toEqual({ result: '3' })
  // The last day counts too: from 1 to 2 August is one day apart, plus one, hence `P2D`. The start
  // moves to midnight in UTC, and `isAllDay` follows in a second call because `createEvent`
  // refuses it together with a duration.
  expect(phone.asked.slice(-2)).toMatchObject([
    { options: { startDate: Date.UTC(2026, 7, 1), duration: 'P2D' } },
    { call: 'CapacitorCalendar.modifyEvent', options: { id: '3', isAllDay: true } },
  ])
  // `Gino` is part of `Da Gino` in the events 1 and 5, but 5 isn't in the default calendar.
  // `Corso` occurs twice with the id 4, which is sent once, with span 1 for the series. `Dentista`
  // has another `masterId` than its id, so it goes alone with span 0.
  for (const [options, ids, span] of [
    [{ title: 'Cena', location: 'Gino' }, ['1'], 0],
    [{ title: 'Corso' }, ['4'], 1],
    [{ title: 'Dentista' }, ['6'], 0],
  ] as const) {
    const answer = await callPlugin(app, 'calendar', 'deleteEvent', { options })
    expect([answer, phone.asked.at(-1)?.options]).toEqual([
      { result: { deleted: ids, failed: [] } },
      { ids, span },
    ])
  }
  const past = { title: 'Cena', startDate: '2020-01-01' }
  await callPlugin(app, 'calendar', 'findEvent', { options: past })
  // The range is longer than four years and is asked for in pieces, so the last call holds its
  // real end. A year from the start would already be over.
  const { to } = phone.asked.at(-1)!.options as { to: number }
  expect(to).toBeGreaterThan(Date.now())
  const longer = { oldEvent: { title: 'Corso' }, newEvent: { endDate: '2026-01-01T02:00Z' } }
  await callPlugin(app, 'calendar', 'modifyEvent', longer)
  // The first change belongs to the holidays above.
  const changes = phone.asked.filter(({ call }) => call === 'CapacitorCalendar.modifyEvent').slice(1)
  // The first `Corso` begins on 1 January at 00:00 UTC, so an end at 02:00 gives 7200 seconds. Its
  // two times lead to a single change.
  expect(changes.map(({ options }) => options)).toEqual([{ id: '4', duration: 'P7200S', span: 1 }])
  const later = { oldEvent: { title: 'Dentista' }, newEvent: { startDate: '2026-01-02 20:00' } }
  await callPlugin(app, 'calendar', 'modifyEvent', later)
  // The new start lies behind the old end, so the end moves along and the length of 60,000
  // milliseconds is kept.
  expect(phone.asked.at(-1)?.options).toMatchObject({ startDate: evening, endDate: evening + 60_000 })
  expect(await callPlugin(app, 'calendar', 'deleteEvent', { options: {} })).toHaveProperty('error')
  const all = { oldEvent: {}, newEvent: { title: 'Corso' } }
  expect(await callPlugin(app, 'calendar', 'modifyEvent', all)).toHaveProperty('error')
  expect(momentOf('2026-12-24 20:00')).toBe(new Date(2026, 11, 24, 20).getTime())
  // The clock stands still so that both readings of the present are equal. Just `Date` is
  // replaced; timers go on.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  expect(momentOf('one day')).toBe(Date.now())
})

test('an iPhone changes repeated events only when it is told how to repeat them', async () => {
  const { phone, app } = await open(
    {
      CapacitorCalendar: {
        listEventsInRange: () => ({ result: [{ id: '1', title: 'Corso', isPartOfSeries: true }] }),
        modifyEvent: nothing,
      },
    },
    'ios',
  )
  const change = (newEvent: object): Promise<unknown> =>
    callPlugin(app, 'calendar', 'modifyEvent', { oldEvent: { title: 'Corso' }, newEvent })
  const recurrence = { frequency: 'weekly' }
  expect(await change({ title: 'Lezione' })).toEqual({ error: 'not supported: repeated events' })
  expect(await change({ title: 'Lezione', recurrence })).toEqual({ result: true })
  const changes = phone.asked.filter(({ call }) => call === 'CapacitorCalendar.modifyEvent')
  // A single change is recorded, so the refused call above had changed nothing before it failed.
  expect(changes.map(({ options }) => options)).toEqual([{ id: '1', title: 'Lezione', recurrence, span: 1 }])
})

test('an iPhone finds all events of a calendar, although it looks through four years at once', async () => {
  const [now, year] = [Date.now(), 31_556_952_000]
  // The loan reaches into several of the pieces that are asked for, but must be returned once,
  // from the piece in which it begins.
  const events = [
    { id: 'loan', startDate: now - 9 * year, endDate: now + 9 * year, calendarId: 'c' },
    { id: 'dinner', startDate: now, endDate: now + 1, calendarId: 'c' },
  ]
  const listEventsInRange = ({ from = 0, to = 0 }): object => {
    // Cuts a longer range silently, so an adapter that asked for the twenty years at once would
    // miss the dinner.
    const end = Math.min(to, from + 4 * year)
    return { result: events.filter(({ startDate, endDate }) => startDate <= end && endDate >= from) }
  }
  const listCalendars = (): object => ({ result: [{ id: 'c', title: 'Casa' }] })
  const { app } = await open({ CapacitorCalendar: { listCalendars, listEventsInRange } }, 'ios')
  const named = { calendarName: 'Casa' }
  expect(await callPlugin(app, 'calendar', 'findAllEventsInNamedCalendar', named)).toEqual({ result: events })
})
