import { expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { Utente } from '../../data/accounts/utente'
import { CartaDiCredito } from './card'

test.each([
  ['stays', ["Carta di credito salvata correttamente. L'ordine verrà ora processato."]],
  ['goes back', []],
])('whoever %s while his card is stored reads that the order leaves only if it does', async (does, told) => {
  const { session, application } = openSession()
  application.classes.register('CartaDiCredito', CartaDiCredito)
  const screen = session.createView('CartaDiCredito').show() as CartaDiCredito
  vi.spyOn(Utente, 'setCartaCredito').mockImplementation(async () => {
    if (does === 'goes back') await screen.close()
    return { EsitoBool: true, Testo: '' }
  })
  const popup = vi.spyOn(session, 'popup')
  const { registraCartaCredito } = screen.page.footer.container
  screen.page.content.itmStripe.label.stripeInput.token = { paymentMethod: { id: 'pm_card_visa' } } as never
  await registraCartaCredito.onClick?.({}, registraCartaCredito)
  const toasts = popup.mock.calls.flatMap(([options]) => (options.type === 'toast' ? [options.message] : []))
  expect(toasts).toEqual(told)
})
