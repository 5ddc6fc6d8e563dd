import { expect, test, vi } from 'vitest'
import { openSession } from '../../../test/support/session'
import { VOfferta } from '../../data/promotions/offerta'
import { showOffer } from './cards'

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
