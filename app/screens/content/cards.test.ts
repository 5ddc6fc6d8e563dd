/*
 * Runs showOffer and showNotification on a session from the test support, with the loads of offers
 * and messages replaced by spies. The outcome is read from what reached the session's popup and
 * open, so no card is drawn. Spies on the data classes are restored at the end of their test,
 * because those classes are shared by the whole file, while each test opens its own session.
 */
import { expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { VNotifica } from '../../data/promotions/notifica'
import { VOfferta } from '../../data/promotions/offerta'
import { vlTipoCollegamento } from '../../valueLists/app'
import { showNotification, showOffer } from './cards'

test('nobody is told that an offer can’t come, and it may still come later', async () => {
  const { session } = openSession()
  const lost = vi.spyOn(VOfferta, 'loadCollection').mockRejectedValue(new Error('The cloud is away'))
  const popup = vi.spyOn(session, 'popup')
  await showOffer(session)
  expect(lost).toHaveBeenCalledOnce()
  expect(popup).not.toHaveBeenCalled()
  // The flag is set only once an offer has been found, so a failed load leaves it unset and the
  // next call of showOffer tries again.
  expect(session.bOffertaLetta).toBeFalsy()
  lost.mockRestore()
})

test('a message without a title shows only its text', async () => {
  const { session } = openSession()
  // Without Titolo the heading drops out of the joined message, and the ampersand shows that the
  // text is escaped.
  const campaign = new VNotifica(session, { Descrizione: 'Sconti & regali' })
  const open = vi.spyOn(VNotifica, 'apri').mockResolvedValue(campaign)
  const popup = vi.spyOn(session, 'popup').mockResolvedValue(null)
  await showNotification(session, 'a')
  expect(popup.mock.lastCall?.[0]).toMatchObject({ message: '<p>Sconti &amp; regali</p>' })
  open.mockRestore()
})

test.each([
  // A window of its own would stay empty.
  ['Tel:0000100100', ['tel:0000100100']],
  ['mailto:info@town.test', ['mailto:info@town.test']],
  ['www.town.test', ['http://www.town.test', '_blank']],
])('a message that leads to %s opens %j', async (Link, opened) => {
  const { session } = openSession()
  const campaign = new VNotifica(session, { Tipo: vlTipoCollegamento.UrlEsterno, Link })
  const found = vi.spyOn(VNotifica, 'apri').mockResolvedValue(campaign)
  // 0 is the index of the first button, the one that makes showCard follow the link.
  vi.spyOn(session, 'popup').mockResolvedValue(0)
  const open = vi.spyOn(session, 'open').mockResolvedValue(null)
  await showNotification(session, 'a')
  // The whole argument list is compared, so a second argument such as '_blank' would fail the
  // first two rows.
  expect(open.mock.lastCall).toEqual(opened)
  found.mockRestore()
})
