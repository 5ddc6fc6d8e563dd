// What a merchant reads of an order.

import { expect, test, vi } from 'vitest'
import type { Session } from '../../../../runtime'
import { openSession } from '../../../../test/support/session'
import { Esercente } from '../../../data/accounts/esercente'
import { registerDataClasses } from '../../../data/register'
import { Ordine } from '../../../data/orders/ordine'
import { OrdineNegozio } from '../../../data/orders/ordineNegozio'
import { AppSession } from '../../../session/appSession'
import { ThankYouPage } from './summary'
import { incasso } from './work'

// The columns are EsitoPagBool, EsitoPagTesto, Stato and the words expected for a total of 17. The
// fourth and fifth rows have the same payment fields and differ only in Stato, so it is 'C' that
// turns "Da incassare" into "Incassato". The last row expects no words at all, although its total
// is 17 too.
test.each([
  ['reserved on a card', false, null, 'N', 'Pagato con carta: € 17,00'],
  ['taken from a card', true, '', 'C', 'Pagato con carta: € 17,00'],
  ['refused by the card', false, 'La prenotazione dell’importo è scaduta', 'N', 'Da incassare: € 17,00'],
  ['to pay on delivery', true, null, 'N', 'Da incassare: € 17,00'],
  ['paid on delivery', true, null, 'C', 'Incassato: € 17,00'],
  ['for a refused reservation', true, null, 'R', ''],
])('money %s, whatever has become of the way to pay', (_name, EsitoPagBool, EsitoPagTesto, Stato, text) => {
  const { session } = openSession({ register: registerDataClasses })
  const ordine = Object.assign(new Ordine(session), { Totale: 17, EsitoPagBool, EsitoPagTesto })
  const parte = Object.assign(new OrdineNegozio(session), { Stato })
  expect(incasso(session, ordine, parte)).toBe(text)
})

/**
 * A merchant's session for the tests that open the whole screen. The classes are registered under
 * the names by which createView finds them, and the account is put on the session by hand, so no
 * test has to sign in.
 */
function openShop(): Session {
  const { session } = openSession({
    register(application) {
      application.logWriter = () => undefined
      registerDataClasses(application)
      application.classes.register('Session', AppSession)
      application.classes.register('ThankYouPage', ThankYouPage)
    },
  })
  session.esercente = new Esercente(session)
  return session
}

test('an order from a list shows at once what the list knows, and the rest when it comes', async () => {
  const session = openShop()
  const row = Object.assign(new Ordine(session), { Codice: 'o', Numero: '7', StatoNegozio: 'L', Totale: 17 })
  // Holds the resolver of the promise below. A promise runs its executor at once, so the empty
  // function is already replaced when the screen is created.
  let answer = (_ordine: Ordine): void => undefined
  // The order stays on its way until the test calls answer. Without that the first expectation
  // couldn't see the page as the list alone fills it.
  vi.spyOn(Ordine, 'apri').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const { content } = (session.createView('ThankYouPage', { objOrd: row, bMyOrder: true }) as ThankYouPage)
    .page
  // A function, so that each poll reads the elements anew.
  const shown = () => [
    content.txtNumOrdine.innerText,
    content.cntStatoOrdine.txtStato.innerText,
    content.Totale.TotaleOrdine.row.amount.innerText,
    content.txtInArrivo.visible,
    content.lavoro.visible,
  ]
  expect(shown()).toEqual(['Ordine #7', 'In lavorazione', '17,00\u00a0€', true, false])
  // The whole order leaves out Numero, yet "Ordine #7" is still expected afterwards: what the list
  // knew must survive the loading. "Chiuso" can only come from the Stato 'C' of the part added
  // below.
  const whole = Object.assign(new Ordine(session), { inserted: true, Codice: 'o', Totale: 17 })
  whole.getColl('collOrdNegozio').add(Object.assign(new OrdineNegozio(session), { Stato: 'C' }))
  answer(whole)
  await expect.poll(shown).toEqual(['Ordine #7', 'Chiuso', '17,00\u00a0€', false, true])
})

// Both rows fill the same field, NotaAltriProdotti. Only Prenotazione on the merchant's part
// decides which caption stands above it.
test.each([
  ['an order', false, 'Altri prodotti richiesti'],
  ['a reservation', true, 'Dubbi e informazioni'],
])(
  'the second note of %s stands under the words under which the customer wrote it',
  async (_name, Prenotazione, caption) => {
    const session = openShop()
    const ordine = Object.assign(new Ordine(session), {
      inserted: true,
      NotaAltriProdotti: 'Avete un seggiolone?',
    })
    ordine.getColl('collOrdNegozio').add(Object.assign(new OrdineNegozio(session), { Prenotazione }))
    const screen = session.createView('ThankYouPage', { objOrd: ordine, bMyOrder: true }) as ThankYouPage
    const { caption: title, written } = screen.page.content.lavoro.NotaAltriProdotti
    // The note is polled because the page fills asynchronously. Once it is there, the caption is
    // read without waiting.
    await expect.poll(() => written.innerText).toBe('Avete un seggiolone?')
    expect(title.innerHTML).toBe(caption)
  },
)
