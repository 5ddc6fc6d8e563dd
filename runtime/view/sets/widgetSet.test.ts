/*
 * Drives small screens through a session and checks how the elements made from widget sets behave.
 * `open` starts the session, shows the screen and hands back a sender that puts messages through
 * `processAppMessage`. A test then either sends messages, as the renderer does, or assigns
 * properties, as the app does, and reads the elements or the sent commands afterwards.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { DataMap } from '../../dataMaps/dataMap'
import { Session } from '../../session/session'
import type { ClientCommand } from '../../../common/protocol'
import { screenOf } from '../design'
import type { View, ViewClass } from '../view'
import { bootstrap } from './bootstrap'
import { calendar } from './calendar'
import { chart } from './chart'
import { material } from './material'
import { processAppMessage } from '../../entry/messageIntake'

class Order extends screenOf('Order', {
  street: bootstrap.input({ label: 'Via' }),
  gift: material.toggle({ type: 'switch' }),
  box: material.dialog({ visible: false }),
}) {}

class Plan extends screenOf('Plan', {
  days: calendar(),
  bars: chart(),
  closed: calendar({ disabled: true }),
}) {
  shifts!: DataMap

  override onBuild(): void {
    const schema = {
      p: [{ name: 'Codice', pk: true }, { name: 'Titolo' }, { name: 'Dal', datatype: 'dt' as const }],
    }
    this.shifts = this.addPart(new DataMap(this, { name: 'shifts', schema }))
    // `build` calls `bindData` on the parts only after `onBuild` has returned, so the hook is in
    // place in time. All three elements share this one map.
    this.shifts.onBind = () => {
      for (const element of [this.days, this.bars, this.closed]) this.shifts.attachElement(element)
    }
    this.shifts.insert({ Codice: '1', Titolo: 'Sera', Dal: '2027-03-05T10:00:00' })
  }
}

/** Shows the screen on a phone. Gives it with what the renderer sends, and what it gets. */
async function open<Screen extends View>(
  screen: ViewClass<Screen>,
): Promise<readonly [Screen, (content: object[]) => void, ClientCommand[]]> {
  // Filled by the session's `onStart`, so it is read only at the end, after the start messages
  // have gone in.
  let shown!: Screen
  class PlanSession extends Session {
    override onStart(): void {
      shown = this.show(screen)
    }
  }
  const { application, sent } = openSession({
    offline: true,
    register: ({ classes }) => classes.register('Session', PlanSession),
  })
  const send = (content: object[]): void => processAppMessage(application, { sid: 'S1', content } as never)
  // The time zone given here is the one that the calendar test expects back beside its rows.
  send([
    { id: 'onStart', content: { language: 'it-IT', timeZone: 'Europe/Rome', ua: 'chrome99' } },
    { id: 'defineStyle' },
  ])
  const commands = await sent()
  return [shown, send, commands]
}

// Each element sends the same change of row 1. Only the enabled calendar gets "Notte" into the
// map; the chart and the disabled calendar leave "Sera".
test.each([
  ['days', 'Notte'],
  ['bars', 'Sera'],
  ['closed', 'Sera'],
] as const)('a change of rows that comes from "%s" leaves "%s"', async (name, title) => {
  const [plan, send] = await open(Plan)
  // The filter finds the row by its primary key, and the data holds just the column that changes.
  const change = { name: 'update', filter: { Codice: '1' }, data: { Titolo: 'Notte' } }
  send([{ obj: plan[name].id, id: 'chgData', content: change }])
  expect(plan.shifts.rows[0]?.getColumn('Titolo')).toBe(title)
})

test('a calendar gets times as the clocks of the app show them', async () => {
  const [{ days }, , commands] = await open(Plan)
  // The values follow the column order of the schema. The time goes out as it was inserted,
  // without an offset, which is why the zone has to accompany it.
  const row = ['1', 'Sera', '2027-03-05T10:00:00']
  expect(commands).toContainEqual(
    expect.objectContaining({
      obj: days.id,
      cnt: { data: expect.objectContaining({ data: [row], zone: 'Europe/Rome' }) as unknown },
    }),
  )
})

test('a design can name a widget once a screen has shown its set, and no other', () => {
  const { session } = openSession()
  // `Named` has an empty design, so the widget comes from this description alone.
  const named = (name: string) =>
    session.createView({ class: 'Named', child: { elements: [{ class: name }] } })
  session.application.classes.register('Named', screenOf('Named', {}))
  // This file has already imported `calendar` and used it in the design of `Plan`, yet the name is
  // still unknown: neither is enough. The same call succeeds below, after a `Plan` has been
  // created.
  expect(() => named('Calendar')).toThrow('No table of widgets has "Calendar"')
  session.application.classes.register('Plan', Plan)
  session.createView('Plan')
  expect(named('Calendar').elements).toHaveLength(1)
})

test('fields of the sets take what people enter, and nothing else', async () => {
  const [order, send] = await open(Order)
  const enter = (obj: string, name: string, value: unknown): object => ({
    obj,
    id: 'chgProp',
    content: { name, value },
  })
  // Only the label is refused and stays "Via". The dialog starts with `visible` false and becomes
  // visible through the renderer's message.
  send([
    enter(order.street.id, 'value', 'Roma 1'),
    enter(order.street.id, 'label', 'Password'),
    enter(order.gift.id, 'checked', true),
    enter(order.box.id, 'visible', true),
  ])
  expect([order.street.value, order.street.label, order.gift.checked, order.box.visible]).toEqual([
    'Roma 1',
    'Via',
    true,
    true,
  ])
})

test('of the radio buttons of a group, only the one that the app has chosen last is chosen', async () => {
  // Each call makes a new form with the same `radioGroup`, to show that equal names in two forms
  // don't affect each other.
  const ways = () => {
    const way = (checked: boolean) => bootstrap.input({ type: 'radio', radioGroup: 'pay', checked })
    return bootstrap.form({ children: { cash: way(true), card: way(false) } })
  }
  const [{ first, second, size, taste }] = await open(
    screenOf('Payment', {
      first: ways(),
      second: ways(),
      size: material.list({
        children: {
          usual: material.toggle({ type: 'radio', group: 'size', checked: true }),
          large: material.toggle({ type: 'radio', group: 'size' }),
        },
      }),
      taste: bootstrap.group({
        type: 'btn-radio',
        children: { sweet: bootstrap.button({ active: true }), salty: bootstrap.button() },
      }),
    }),
  )
  // Choosing `card` clears `cash` in the first form only; the second form keeps true and false.
  first.card.checked = true
  size.large.checked = true
  const fields = [first.cash, first.card, second.cash, second.card, size.usual, size.large]
  expect(fields.map(({ checked }) => checked)).toEqual([false, true, true, false, false, true])
  // Buttons in a "btn-radio" group follow the same rule through `active` instead of `checked`.
  taste.salty.active = true
  expect(taste.sweet.active).toBe(false)
})
