/*
 * Checks how the shop list behaves when the network is lost while somebody types. The request for
 * shops is replaced three times: it first finds one shop, then hangs until the test makes it fail,
 * and at last answers with an empty list. Between these steps the test reads the list, the waiting
 * words and the retry button from the real screen.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { PATIENCE } from '../../../test/support/patience'
import { openSession } from '../../../test/support/session'
import { Collection, InterruptedError } from '../../../runtime'
import { Negozio } from '../../data/shops/negozio'
import { Appl } from '../../data/tenants/appl'
import { fillPagesAgain } from '../shared/actions'
import { NegoziLista } from './negoziLista'

test('whoever types without a network reads that once, and what he has typed is found when it is back', async () => {
  const { session, application } = openSession()
  application.classes.register('NegoziLista', NegoziLista)
  let lose = (): void => undefined
  const lost = new Promise<never>((_resolve, reject) => {
    lose = () => reject(new InterruptedError())
  })
  const find = vi.spyOn(Appl, 'elencoNegozi').mockImplementation(async () => {
    const found = new Collection(session, Negozio)
    found.add(new Negozio(session, { Nome: 'Bar' }))
    return found
  })
  onTestFinished(() => find.mockRestore())
  const { content } = (session.createView('NegoziLista', {}).show() as NegoziLista).page
  const shops = (): number => content.mainContent.elements!.length
  await vi.waitFor(() => expect(shops()).toBe(1), PATIENCE)

  const popup = vi.spyOn(session, 'popup').mockResolvedValue(null)
  const said: unknown[] = []
  // Both recorded requests get the same promise, so one call of lose fails them together. Each
  // notes whether the waiting words were visible when it was made.
  find.mockImplementation(() => {
    said.push(content.cntRicerca.visible)
    return lost
  })
  const { field } = content.cntSearchbar
  // None of the three inputs is awaited here, as their searches can't end before lose is called.
  const typed = ['p', 'pi', 'piz'].map((value) => {
    field.value = value
    return field.onInput?.({}, field)
  })
  // The shops from before would seem to be what he looks for.
  await vi.waitFor(() => expect([content.cntRicerca.visible, shops()]).toEqual([true, 0]), PATIENCE)
  lose()
  await Promise.all(typed)
  // Three letters made two requests, the first before the words came and the second while they
  // stood. The last false is the state after the failure.
  expect([...said, content.cntRicerca.visible]).toEqual([false, true, false])
  expect(popup).not.toHaveBeenCalled()
  expect(content.elements!.filter((element) => 'btnRiprova' in element)).toHaveLength(1)
  // Below all shops nobody would read it.
  expect(shops()).toBe(0)

  find.mockImplementation(async () => new Collection(session, Negozio))
  fillPagesAgain(session)
  await vi.waitFor(
    () => expect(content.elements!.some((element) => 'btnRiprova' in element)).toBe(false),
    PATIENCE,
  )
  // The repeated request carries the newest text, not the 'p' of the first one.
  expect(find.mock.lastCall?.[1]).toMatchObject({ nome: 'piz' })
})
