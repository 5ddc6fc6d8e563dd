/*
 * Checks what happens when a customer leaves a card screen while the request about his card is
 * still under way. Both tests replace Utente.setCartaCredito with a mock that can go back before
 * it answers, so the leaving falls between the tap and the reply. The first then compares the
 * toasts, the second the screen that ends up on top of the stack.
 */
import { expect, test, vi } from 'vitest'
import { PATIENCE } from '../../../test/support/patience'
import { openSession } from '../../../test/support/session'
import { Utente } from '../../data/accounts/utente'
import { Main } from '../navigation/main'
import { CartaDiCredito } from './card'
import { BckCarteDiCredito } from './savedCards'

test.each([
  ['stays', ["Carta di credito salvata correttamente. L'ordine verrà ora processato."]],
  ['goes back', []],
])('whoever %s while his card is stored reads that the order leaves only if it does', async (does, told) => {
  const { session, application } = openSession()
  application.classes.register('CartaDiCredito', CartaDiCredito)
  const screen = session.createView('CartaDiCredito').show() as CartaDiCredito
  vi.spyOn(Utente, 'setCartaCredito').mockImplementation(async () => {
    // Closing before the answer makes isOpen false by the time register goes on, so it ends
    // without a toast.
    if (does === 'goes back') await screen.close()
    return { EsitoBool: true, Testo: '' }
  })
  const popup = vi.spyOn(session, 'popup')
  const { registraCartaCredito } = screen.page.footer.container
  // Stands for completed card fields. Without a token, register returns before it calls the mock.
  screen.page.content.itmStripe.label.stripeInput.token = { paymentMethod: { id: 'pm_card_visa' } } as never
  await registraCartaCredito.onClick?.({}, registraCartaCredito)
  const toasts = popup.mock.calls.flatMap(([options]) => (options.type === 'toast' ? [options.message] : []))
  expect(toasts).toEqual(told)
})

test('whoever goes back while the card that he has tapped is being noted, and chooses anew, doesn’t pay with it', async () => {
  const { session, application } = openSession()
  for (const screen of [BckCarteDiCredito, Main]) application.classes.register(screen.name, screen)
  session.appAttiva = null
  const card = { brand: 'visa', last4: '4242', exp_month: 12, exp_year: 2099 }
  const done = { EsitoBool: true, Testo: '' }
  vi.spyOn(Utente, 'carteSalvate').mockResolvedValue({ ...done, carte: [{ id: 'pm_1', inUso: true, card }] })
  const { stack } = Main.of(session)!
  const open = async (): Promise<BckCarteDiCredito> => {
    const before = stack.top
    stack.push('BckCarteDiCredito', {})
    await vi.waitFor(() => expect(stack.top).not.toBe(before), PATIENCE)
    return stack.top as BckCarteDiCredito
  }
  // This one stays below the screen that is left. With the one opened later, three screens share a
  // name, so a check by name alone couldn't tell the old from the new.
  await open()
  const left = await open()
  const row = await vi.waitFor(() => {
    const found = left.page.content.lstItem.elements!.find((each) => 'btnDelete' in each)
    expect(found).toBeDefined()
    return found as typeof left.page.content.lstItem.template
  }, PATIENCE)
  let again: BckCarteDiCredito | undefined
  // The answer to the old tap arrives only once the new screen is open.
  vi.spyOn(Utente, 'setCartaCredito').mockImplementation(async () => {
    stack.pop()
    await vi.waitFor(() => expect(left.isOpen).toBe(false), PATIENCE)
    again = await open()
    return done
  })
  await row.onClick?.({}, row)
  // Compares the objects themselves. One step back too many would uncover the first screen.
  expect(stack.top).toBe(again)
})
