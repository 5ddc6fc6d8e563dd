// What a merchant reads of the money for an order.

import { expect, test } from 'vitest'
import { openSession } from '../../../../test/support/session'
import { registerDataClasses } from '../../../data/register'
import { Ordine } from '../../../data/orders/ordine'
import { OrdineNegozio } from '../../../data/orders/ordineNegozio'
import { incasso } from './work'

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
