/*
 * Sends one language document a series of newer versions through `copyDocument`, and checks which
 * of them change it.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../test/support/session'
import { registerDataClasses } from '../data/register'
import { Lingua } from '../data/tenants/lingua'
import { copyDocument } from './documents'

test('a document takes over what came later, and nothing of another one', () => {
  const { session } = openSession({ register: registerDataClasses })
  const italian = new Lingua(session, { Codice: 'ITA', Descrizione: 'Italiano' })
  italian.loaded = true
  const sent = (values: object): string => JSON.stringify({ '@s.type': 'ZOVIR.Lingua', ...values })
  // This one has the right type, so only the comparison of `getDNA` turns it away. The next two
  // already stop at the type check.
  copyDocument(italian, sent({ Codice: 'ENG', Descrizione: 'English' }))
  copyDocument(italian, { '@s.type': 'ZOVIR.Tag', Codice: 'ITA' })
  copyDocument(italian, null)
  expect(italian.Descrizione).toBe('Italiano')
  // `updated` stays false because `copyDocument` sets each new value as the original one, too.
  copyDocument(italian, sent({ Codice: 'ITA', Descrizione: 'Lingua italiana', Immagine: 'it.png' }))
  expect([italian.Descrizione, italian.Immagine, italian.updated]).toEqual([
    'Lingua italiana',
    'it.png',
    false,
  ])
})
