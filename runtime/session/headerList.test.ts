/*
 * Checks what HeaderList sends to the page, and what a later renderer gets from refresh().
 */
import { expect, test } from 'vitest'
import { openSession } from '../../test/support/session'

test('a renderer that joins gets what the app has added and not removed', async () => {
  const { session, sent } = openSession()
  const { head } = session
  head.refresh()
  expect(await sent()).toEqual([])
  const title = { headType: 'title', value: 'Bottega' }
  const icon = { headType: 'link', rel: 'icon', href: 'a.png' }
  head.add(title)
  head.add(icon)
  // A copy, which indexOf() misses, so isAlike() has to find it.
  head.remove({ ...icon })
  // Without href no entry is alike, yet the page is told.
  head.remove({ headType: 'link', rel: 'icon' })
  expect((await sent()).map(({ id }) => id)).toEqual(['add', 'add', 'remove', 'remove'])
  head.refresh()
  expect(await sent()).toEqual([{ obj: 'header-list-ui', id: 'add', cnt: title }])
})
