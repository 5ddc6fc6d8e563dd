// The page of the only shop in a town, which is its first screen.

import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { signIn, TOWN_LAUNCHER } from '../../../test/support/customers'
import { EndedError } from '../../../runtime'
import { VOfferta } from '../../data/promotions/offerta'
import { Negozio as Shop } from '../../data/shops/negozio'
import { Appl } from '../../data/tenants/appl'
import { OTHER_LANGUAGE } from '../../session/firstLookCookies'
import { speak } from '../../session/language'
import { vlTipoCollegamento } from '../../valueLists/app'
import { Main } from '../navigation/main'
import { followLink } from '../shared/followLink'
import { EmptyPage } from '../shared/templates'
import { NegoziLista } from './negoziLista'
import type { Negozio } from './negozio'

/**
 * Drives a signed-in phone through the shop page, with one cloud opened before the tests and
 * shared by them. The first test follows links and card taps and compares the class names on the
 * view stack after each step, including links whose shop arrives too late. The second holds the
 * offer back for good, then checks that a category can still be tapped and that a new language
 * reaches the rows. Spies are restored after each test, so a stubbed loader doesn't reach the next
 * one.
 */
type Cards = NegoziLista['page']['content']['mainContent']['tplNegozio'][]

let cloud: AppCloud

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())
afterEach(() => void vi.restoreAllMocks())

test('a link to it and its card in a list lead back to the first screen, and a link to another shop opens that', async () => {
  const { phone } = await signIn(cloud)
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  const shops = [...(await Shop.loadCollection(phone, {}, { orderBy: 'Nome' }))]
  const follow = ({ Codice: Link }: Shop): Promise<void> =>
    followLink(phone, { Tipo: vlTipoCollegamento.Negozio, Link })
  // The stack is asked for views by name, so these classes are registered under the name of their
  // last design before anything is pushed.
  for (const screen of [Main, EmptyPage, NegoziLista])
    phone.application.classes.register(screen.designs.at(-1)!.name, screen)
  const { stack } = Main.of(phone)!
  const open = (): unknown => stack.views.map(({ className }) => className)
  phone.negozioAttivo = shops[0]!
  Main.openFirst(phone)
  stack.push('EmptyPage', {})
  await expect.poll(open).toEqual(['Negozio', 'EmptyPage'])
  await follow(shops[0]!)
  await expect.poll(open).toEqual(['Negozio'])
  stack.push('NegoziLista', {})
  const cards = (): Cards => (stack.top as NegoziLista).page.content.mainContent.elements as Cards
  // The class is checked first, because cards() reads parts that belong to the list page. Until
  // that page is on top and has its rows, the poll fails and tries again.
  await expect.poll(() => stack.top?.className === 'NegoziLista' && cards().length).toBeGreaterThan(1)
  const { cntImage } = cards()[0]!
  await cntImage.onClick!({}, cntImage)
  await expect.poll(open).toEqual(['Negozio'])
  // As the page of a placed order does.
  stack.push('EmptyPage', { remove: true })
  await expect.poll(open).toEqual(['EmptyPage'])
  // The shop's page has left the stack, so the link can't go back to it and has to open one again.
  await follow(shops[0]!)
  await expect.poll(open).toEqual(['Negozio'])
  await follow(shops[1]!)
  await expect.poll(open).toEqual(['Negozio', 'Negozio'])
  // Whoever goes on or back before the shop is found doesn't want it any more.
  const load = vi.spyOn(Shop, 'loadByKey')
  // The order matters: the first round pushes a page over the two shops, and the second pops that
  // same page.
  for (const [leave, left] of [
    [() => stack.push('EmptyPage', {}), ['Negozio', 'Negozio', 'EmptyPage']],
    [() => stack.pop(), ['Negozio', 'Negozio']],
  ] as const) {
    let answer = (): void => undefined
    // The promise hands its resolver to answer, so the shop is found only when the test says so,
    // after the user has left.
    load.mockReturnValueOnce(new Promise((resolve) => (answer = () => resolve(shops[2]!))))
    // The expectation is attached before leaving, so that the rejection already has a handler when
    // it comes.
    const late = expect(follow(shops[2]!)).rejects.toThrow(EndedError)
    leave()
    await expect.poll(open).toEqual(left)
    answer()
    await late
    expect(open()).toEqual(left)
  }
})

test('a tap counts while the offer is still coming, and the page follows the language', async () => {
  const { phone } = await signIn(cloud)
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: TOWN_LAUNCHER })
  phone.appAttiva!.MonoNegozio = true
  speak(phone, 'ITA')
  const [obj] = await Shop.loadCollection(phone, { Nome: 'Da Gino' })
  // This promise never settles, so whatever the page does next happens while the offer is still
  // awaited.
  const offer = vi.spyOn(VOfferta, 'loadCollection').mockReturnValue(new Promise(() => undefined))
  const push = vi.spyOn(Main, 'push').mockImplementation(() => undefined)
  const screen = phone.createView('Negozio', { obj }).show() as Negozio
  const { lstCategorie } = screen.page.content
  type Row = (typeof lstCategorie)['tplCategoria']
  // The list also holds rows without a label, which aren't categories to tap.
  const rows = (): Row[] => (lstCategorie.elements ?? []).filter((row): row is Row => 'label' in row)
  const names = (): unknown[] => rows().map(({ label }) => label.innerText)

  await expect.poll(() => offer.mock.calls).toHaveLength(1)
  await expect.poll(names).toContain('Fritti')
  const [first] = rows()
  await first!.onClick!({}, first!)
  expect(push.mock.calls.map(([, name]) => name)).toEqual(['ProdottiList'])

  speak(phone, 'ENG')
  await screen.onBack()
  await expect.poll(names).toContain('Fried food')
  // The next start shows no look in the town's language.
  expect(phone.cookies[OTHER_LANGUAGE]).toBe('ENG')
})
