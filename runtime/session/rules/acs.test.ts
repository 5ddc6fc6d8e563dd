/*
 * Access rules are followed from the text of a sheet to the properties of a built screen. `open`
 * registers the screen, reads the sheet and lets a test set a role or user before the screen is
 * created, because rules are handed out at creation. Later changes reach an open screen only
 * through `refreshRules`.
 */
import { expect, test, vi } from 'vitest'
import { turnEnded } from '../../../common/turns'
import { openSession } from '../../../test/support/session'
import { createView } from '../../view/createView'
import { box, button, screenOf } from '../../view/design'
import { ACS } from './acs'

class Till extends screenOf('Till', {
  page: box({ children: { total: box({ innerText: '5' }), refund: button() } }),
  help: box(),
}) {}

/**
 * Covers the reader's edge cases: a rule inside a comment, "//" inside a value, one block for two
 * selectors, a rule without a colon, and "*" for any screen. The last block wins for `help` even
 * against #ada, because important rules are put after all others.
 */
const SHEET = `
/* What the staff may do
* { Till.page.refund.visible: true } */
* { Till.page.refund.visible: false; Till.page.total.title: "http://x/'a'" !default; }
.boss, #ada {
	Till.page.refund.visible: true }
@en { Till.help.innerText: Help; nonsense } // not here
#ada { Till.help.innerText: "Ciao Ada"; *.total.tooltip: sum; }
* { Till.help.innerText: 12 !important }
`

function open(prepare: (acs: ACS) => void = () => undefined): Till {
  const { session, application } = openSession()
  application.classes.register('Till', Till)
  const acs = new ACS(session)
  acs.loadByString(SHEET)
  session.acs = acs
  prepare(acs)
  return createView(Till, session)
}

test('rules hold for a user, a role or everybody, the nearest last and the important ones always', () => {
  const till = open()
  expect([till.page.refund.visible, till.page.total.title, till.help.innerText]).toEqual([
    false,
    'http://x/a',
    '12',
  ])
  // The plain rule holds against the assignment, while the `!default` one gives way to it.
  till.page.refund.visible = true
  till.page.total.title = 'mine'
  expect([till.page.refund.visible, till.page.total.title]).toEqual([false, 'mine'])
  // Blocks for everybody have priority 4 and those for a role 2. The higher number is applied
  // first, so the role's `true` comes later and wins.
  expect(open((acs) => acs.addRole('boss')).page.refund.visible).toBe(true)
  const adas = open((acs) => (acs.username = 'ada'))
  expect([adas.page.refund.visible, adas.page.total.tooltip]).toEqual([true, 'sum'])
})

test('an open screen follows when it is refreshed', () => {
  const till = open()
  till.app.acs!.addRole('boss')
  expect(till.page.refund.visible).toBe(false)
  till.refreshRules()
  expect(till.page.refund.visible).toBe(true)
})

test('a rule for a screen that doesn’t exist is told once all screens are there', async () => {
  const { session, application } = openSession()
  const warn = vi.spyOn(session.dttobj, 'addWarning')
  application.classes.registerLater(async () => application.classes.register('Shop.Till', Till))
  new ACS(session).loadByString(
    `* { Shop.Till.help.visible: false; Shop.Tell.help.visible: false; *.total.tooltip: sum }`,
  )
  await turnEnded()
  expect(warn).not.toHaveBeenCalled()
  await application.classes.loadAll()
  await turnEnded()
  // "Shop" passes as the namespace of Shop.Till, so the first unknown part is "Shop.Tell". The 1
  // is the rule's position in its block, counted from 0. A path that begins with "*" names no
  // class to look for.
  expect(warn.mock.calls).toEqual([
    ['', "ACS parse warning: Shop.Tell class doesn't exists in current App 1"],
  ])
})
