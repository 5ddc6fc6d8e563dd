/*
 * Drives a paged list in a session whose loader can be made to fail. The screen records the Codice
 * of each row as it is composed, so the test compares order and repeats as well as content.
 * `isAway` is the switch between the two halves: while it is set a load throws, afterwards the
 * same scrolling fetches the rest.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import { box, Collection, content, page, screenOf, text } from '../../../runtime'
import type { Page } from '../../data/base/queries'
import { Lingua } from '../../data/tenants/lingua'
import { listOn, Pages } from './rows'

class Languages extends screenOf('Languages', {
  page: page({ children: { content: content({ children: { row: box({ children: { words: text() } }) } }) } }),
}) {
  rows!: Collection<Lingua>
  readonly drawn: unknown[] = []

  override onBuild(): void {
    this.rows = listOn(this, Lingua, this.page.content.row, ({ Codice }) => void this.drawn.push(Codice))
  }
}

test('somebody who scrolls without a network sees what is there, and each other row once when it is back', async () => {
  const { session, application } = openSession()
  application.classes.register('Languages', Languages)
  const view = session.createView('Languages') as Languages
  const names = Array.from({ length: 70 }, (_, n) => `language ${n}`)
  let isAway = false
  const load = async ({ maxRows, offset }: Page): Promise<Collection<Lingua>> => {
    if (isAway) throw new Error('no network')
    await session.sleep(5)
    const found = new Collection<Lingua>(session, Lingua)
    for (const Codice of names.slice(offset, offset + maxRows)) found.add(new Lingua(session, { Codice }))
    return found
  }
  view.show()
  await new Pages(view.rows, load).begin()
  const list = view.page.content
  // The page asks only while the list says that more rows follow.
  const drawnAfterScroll = async (): Promise<unknown[]> => {
    if (list.get('moreRows')) await list.fire('onNextPage', { pos: 100 })
    return view.drawn
  }
  isAway = true
  // `begin` has already fetched one page of 30, the default size of `Pages`, so 30 of the 70 names
  // can be drawn while further loads throw.
  await expect.poll(drawnAfterScroll).toEqual(names.slice(0, 30))
  isAway = false
  // The pages hold 30, 30 and 10 names, and the short last one ends the loading. The whole array
  // is compared, so a row drawn twice would fail.
  await expect.poll(drawnAfterScroll).toEqual(names)
})
