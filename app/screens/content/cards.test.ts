import { expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { VNotifica } from '../../data/promotions/notifica'
import { VOfferta } from '../../data/promotions/offerta'
import { showNotification, showOffer } from './cards'

test('nobody is told that an offer can’t come, and it may still come later', async () => {
  const { session } = openSession()
  const lost = vi.spyOn(VOfferta, 'loadCollection').mockRejectedValue(new Error('The cloud is away'))
  const popup = vi.spyOn(session, 'popup')
  await showOffer(session)
  expect(lost).toHaveBeenCalledOnce()
  expect(popup).not.toHaveBeenCalled()
  expect(session.bOffertaLetta).toBeFalsy()
  lost.mockRestore()
})

test('a message without a title shows only its text', async () => {
  const { session } = openSession()
  const campaign = new VNotifica(session, { Descrizione: 'Sconti & regali' })
  const open = vi.spyOn(VNotifica, 'apri').mockResolvedValue(campaign)
  const popup = vi.spyOn(session, 'popup').mockResolvedValue(null)
  await showNotification(session, 'a')
  expect(popup.mock.lastCall?.[0]).toMatchObject({ message: '<p>Sconti &amp; regali</p>' })
  open.mockRestore()
})
