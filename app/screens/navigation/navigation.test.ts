import { expect, test } from 'vitest'
import { openSession } from '../../../test/support/session'
import type { Negozio } from '../../data/shops/negozio'
import { Main } from './main'

test('a screen that no list has, and options that it doesn’t take, are errors of the compiler', () => {
  const { session } = openSession()
  const shop = {} as Negozio
  Main.push(session, 'Negozio', { obj: shop, remove: true })
  // @ts-expect-error No list has this screen.
  Main.push(session, 'Negozi', { obj: shop })
  // @ts-expect-error The option is named "obj",
  Main.push(session, 'Negozio', { ob: shop })
  // @ts-expect-error and must be given.
  Main.push(session, 'Negozio')
  // @ts-expect-error This screen has no options.
  Main.push(session, 'NewsLista', { news: 1 })
  expect(session.bOffertaLetta).toBe(true)
})
