/*
 * Builds the list and the detail screen for the same two news, one with a picture and one without,
 * and checks that the picture element is visible only for the first.
 */
import { expect, test, vi } from 'vitest'
import { PATIENCE } from '../../../test/support/patience'
import { openSession } from '../../../test/support/session'
import { Collection } from '../../../runtime'
import { VNews } from '../../data/promotions/news'
import { NewsDettaglio, NewsLista } from './news'

test('news without a picture leave no empty place for one', async () => {
  const { session, application } = openSession()
  // createView finds a screen by name, so both classes are registered under the name of their last
  // design.
  for (const screen of [NewsLista, NewsDettaglio])
    application.classes.register(screen.designs.at(-1)!.name, screen)
  const found = new Collection(session, VNews)
  for (const Immagine1 of ['mercato.jpg', null])
    found.add(new VNews(session, { Titolo: 'Sabato', Immagine1 }))
  vi.spyOn(VNews, 'loadCollection').mockResolvedValue(found)
  const list = session.createView('NewsLista', {}).show() as NewsLista
  type Card = NewsLista['page']['content']['tplNews']
  // The content holds other elements too; only the cards have cntTesti.
  const cards = (): Card[] =>
    list.page.content.elements!.filter((element): element is Card => 'cntTesti' in element)
  // The list loads asynchronously, so the check is repeated until the cards are there.
  await vi.waitFor(() => expect(cards().map(({ image }) => image.visible)).toEqual([true, false]), PATIENCE)
  const details = [...found].map((news) => session.createView('NewsDettaglio', { news }) as NewsDettaglio)
  expect(details.map(({ page }) => page.content.picture.visible)).toEqual([true, false])
})
