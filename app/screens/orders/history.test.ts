// The list of a shop that works through its evening.

import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { addLine, choose, findProducts, request, signIn } from '../../../test/support/customers'
import { PATIENCE } from '../../../test/support/patience'
import { InterruptedError } from '../../../runtime'
import type { Session } from '../../../runtime'
import { Esercente } from '../../data/accounts/esercente'
import { Ordine } from '../../data/orders/ordine'
import { Appl } from '../../data/tenants/appl'
import { signOut } from '../../session/identity'
import { noteOrder, recallNewOrders } from '../../session/newOrders'
import { ORDERS_CHANGED, showOrderNews, tellOfMissedOrders } from '../../session/orderNews'
import { MenuAccountEsercente } from '../account/menus'
import { Main } from '../navigation/main'
import { fillPagesAgain } from '../shared/actions'
import { MieiOrdini } from './history'

/** More than one request brings. */
const EARLIER = 70
/** More than the phone loads at first, and than it loads when more are wanted. */
const MANY = 230

/**
 * All tests share this one database, so orders placed by one test are still there for the next.
 * Tests that count rows from zero empty the table first.
 */
let cloud: AppCloud
beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    register: ({ classes }) => {
      classes.register('MieiOrdini', MieiOrdini)
      classes.register('MenuAccountEsercente', MenuAccountEsercente)
    },
  })
})
afterAll(() => cloud.close())

/**
 * Sends a real order through the same call as a customer's phone and returns its key, not the
 * number that the list shows. The check on the result stops a test here when the order is refused,
 * instead of letting it wait for a row that can't come.
 */
async function place(): Promise<string> {
  const { phone } = await signIn(cloud)
  const [product] = await findProducts(cloud)
  await addLine(phone, product!.Codice, { Quantita: 3 })
  const sent = await request(phone, await choose(cloud.sql, product!.IDNegozio))
  expect(await Ordine.inviaOrdine(phone, sent)).toMatchObject({ EsitoBool: true })
  return sent.Codice
}

/** Copies of an order, as new as that, in which the shop has begun to work. */
async function copy(key: string, count: number, year = '27'): Promise<void> {
  // The column names are read from the database, so a copy takes over every value of the original
  // except the columns named here, which get values of their own. Quoting keeps the mixed-case
  // names intact.
  const columns = async (table: string, without: string[]): Promise<string> => {
    const { rows } = await cloud.sql.query<{ names: string }>(
      `select string_agg(quote_ident(column_name), ',') names from information_schema.columns
        where table_name = $1 and column_name <> all($2)`,
      [table, without],
    )
    return rows[0]!.names
  }
  const order = await columns('Ordine', ['Codice', 'Numero'])
  const part = await columns('OrdineNegozio', ['Codice', 'IDOrdine', 'Stato'])
  // The keys are drawn in one materialized step because both inserts need the same ones: the
  // shop's part must point to the order it belongs to. Numbers are the year and six digits, so
  // with '27' and a count of 70 they run from 27000001 to 27000070. Two calls with the same year
  // would repeat numbers.
  await cloud.sql.query(
    `with copies as materialized (select gen_random_uuid() "key", '${year}' || lpad(n::text, 6, '0') "number" from generate_series(1, ${count}) n),
          orders as (insert into "Ordine" ("Codice", "Numero", ${order})
            select "key", "number", ${order} from copies, "Ordine" where "Codice" = '${key}')
     insert into "OrdineNegozio" ("Codice", "IDOrdine", "Stato", ${part})
       select gen_random_uuid(), "key", 'L', ${part} from copies, "OrdineNegozio" where "IDOrdine" = '${key}'`,
  )
}

/**
 * The list takes a user for a merchant only if the session has an esercente, so it must be set
 * before the screen is opened. The link is returned too, because a test can silence it.
 */
async function openMerchant() {
  const link = await signIn(cloud, 'gino')
  const { phone } = link
  phone.appAttiva = await Appl.loadByKey(phone, { IDLauncher: 'borgochiaro' })
  phone.esercente = await Esercente.loadByKey(phone, { Codice: phone.utente!.IDCodice })
  return link
}

/** The merchant looks at the orders of his shop. */
async function openReceived() {
  const link = await openMerchant()
  return { link, phone: link.phone, ...openList(link.phone) }
}

/**
 * Serves customers and merchants alike; which list appears depends on the session. Nothing here
 * waits for the orders to load, so callers poll the rows.
 */
function openList(phone: Session) {
  const screen = phone.createView('MieiOrdini', {}).show() as MieiOrdini
  const { lstAperti, lstOrdini } = screen.page.content
  type Row = typeof lstOrdini.tplOrdine
  // Without arguments, the open orders come first and then the others, as on the screen. Elements
  // without a right part aren't orders and are left out. Each text is the number with its "#", a
  // space and the state, and tests match or split it by that form.
  const rows = (...lists: (typeof lstAperti | typeof lstOrdini)[]): { id: string; text: string }[] =>
    (lists.length > 0 ? lists : [lstAperti, lstOrdini])
      .flatMap(({ elements }) => elements ?? [])
      .filter((row): row is Row => 'right' in row)
      .map(({ id, label, right }) => ({
        id,
        text: `${label.txtNumOrdine.innerText} ${right.txtStato.innerText}`,
      }))
  /** The merchant comes near the last row of the open ones. */
  const scroll = async (): Promise<void> => {
    await lstAperti.fire('onNextPage', { pos: 5000 })
  }
  return { screen, rows, scroll }
}

test('each order stands once, with its present state, and keeps its row while others come', async () => {
  const oldest = await place()
  await copy(oldest, EARLIER)
  // The copies got 'L' only in the shop's part. The order has a state of its own, copied from the
  // original, which is brought into line here.
  await cloud.sql.query(`update "Ordine" set "StatoAttuale" = 'L' where "Codice" <> $1`, [oldest])
  const { phone, screen, rows, scroll } = await openReceived()
  const read = (): string[] => rows().map(({ text }) => text)
  // Each try scrolls once more and then reads, so it doesn't matter how many pages are needed to
  // reach 71 rows: the original and its 70 copies.
  await expect.poll(() => scroll().then(read), { timeout: PATIENCE }).toHaveLength(EARLIER + 1)
  expect(new Set(read()).size).toBe(EARLIER + 1)

  // Another device closes some while new ones come in.
  const before = rows()
  // The pattern fits 27000010 to 27000019, which makes ten orders. 27000001 isn't among them, as
  // its seventh digit is 0.
  await cloud.sql.query(`update "Ordine" set "StatoAttuale" = 'C' where "Numero" like '2700001%'`)
  await cloud.sql.query(
    `update "OrdineNegozio" set "Stato" = 'C' where "IDOrdine" in (select "Codice" from "Ordine" where "StatoAttuale" = 'C')`,
  )
  const latest = await place()
  showOrderNews(phone, latest, true)
  // If a refresh is already running, this call only asks for another round and returns at once.
  // That is why the rows are polled afterwards, even though the call is awaited.
  await screen.onMessage({ type: ORDERS_CHANGED })
  await expect.poll(read, { timeout: PATIENCE }).toContainEqual(expect.stringContaining('Appena arrivato'))
  await expect
    .poll(() => read().filter((text) => text.startsWith('#2700001')), { timeout: PATIENCE })
    .toEqual(Array(10).fill(expect.stringContaining('Chiuso')))
  // Comparing the whole array also shows that the head holds a single title, which is changed and
  // not added a second time.
  const tab = (): unknown[] =>
    phone.head.getList().flatMap(({ headType, value }) => (headType === 'title' ? [value] : []))
  expect(tab()).toEqual([expect.stringMatching(/^\(1\) /)])
  expect(screen.page.header.navbar.title.innerText).toBe('Ordini ricevuti · 1 nuovo')
  const menu = phone.createView('MenuAccountEsercente', {}).show() as MenuAccountEsercente
  const { itmOrdini } = menu.page.content.list
  // His shop is still loaded.
  const push = vi.spyOn(Main, 'push').mockReturnValue(undefined)
  // With push replaced, the click leaves the current screen alone and only records where it would
  // have led.
  void itmOrdini.onClick!({}, itmOrdini)
  expect(push).toHaveBeenCalledWith(phone, 'MieiOrdini')
  push.mockRestore()
  const entry = (): unknown => itmOrdini.label.innerText
  expect(entry()).toBe('Ordini ricevuti · 1 nuovo')
  // Without the third argument the order no longer counts as new. The menu changes its entry when
  // it gets the message, so that has to follow.
  showOrderNews(phone, latest)
  menu.onMessage({ type: ORDERS_CHANGED })
  expect(entry()).toBe('Ordini ricevuti')
  // The order is made new again, so that signing out has a count to remove from the title.
  showOrderNews(phone, latest, true)
  const kept = new Set(rows().map(({ id }) => id))
  // Of the 71 rows from before, the ten closed ones may get another row. The other 61 must keep
  // their ids, which they would lose if the list were built anew.
  const stillOpen = before.filter(({ text }) => !text.startsWith('#2700001'))
  expect(stillOpen.filter(({ id }) => !kept.has(id))).toEqual([])
  await signOut(phone)
  expect(tab()).toEqual([phone.appAttiva!.Nome])
})

test('many open orders come as the shop scrolls, each once, and the others only below the last of them', async () => {
  await cloud.sql.query('truncate "Ordine" cascade')
  await copy(await place(), MANY, '25')
  await cloud.sql.query(`update "OrdineNegozio" set "Stato" = 'N'`)
  const { phone, screen, rows, scroll } = await openReceived()
  const { altri, lstAperti, lstOrdini } = screen.page.content
  const open = (): string[] => rows(lstAperti).map(({ text }) => text.split(' ')[0]!)
  await expect.poll(() => open().length, { timeout: PATIENCE }).toBeGreaterThan(20)
  const begun = open()
  expect(begun.length).toBeLessThan(MANY)
  expect([altri.visible, lstOrdini.visible]).toEqual([false, false])

  // One comes and one goes while he reads. Nobody tells him of another one for a later day, which he doesn't see yet.
  const missed = await place()
  await cloud.sql.query(
    `update "Ordine" set "DataConsegna" = "DataConsegna" + interval '1 day' where "Codice" = $1`,
    [missed],
  )
  const latest = await place()
  const gone = begun[5]!
  // The row text starts with "#", which the stored number doesn't have, so the first character is
  // cut off.
  await cloud.sql.query(`update "Ordine" set "StatoAttuale" = 'C' where "Numero" = $1`, [gone.slice(1)])
  showOrderNews(phone, latest, true)
  await screen.onMessage({ type: ORDERS_CHANGED })
  await expect.poll(open, { timeout: PATIENCE }).not.toContain(gone)
  expect([altri.visible, lstOrdini.visible]).toEqual([false, false])
  const title = (): unknown => screen.page.header.navbar.title.innerText
  // Only one order was announced. The other is counted because each load of a merchant's list also
  // notes orders later than the last one known.
  expect(title()).toBe('Ordini ricevuti · 2 nuovi')

  for (let page = 2; page <= 5; page++) await scroll()
  await expect.poll(() => open().length, { timeout: PATIENCE }).toBeGreaterThan(120)
  expect([altri.visible, lstOrdini.visible]).toEqual([false, false])
  const read = open()
  // A refresh must neither shorten what has been scrolled into view nor change its order, or the
  // merchant would lose his place.
  await screen.refresh.onTick!()
  expect(open().slice(0, read.length)).toEqual(read)

  // The original and 230 copies make 231. Two came and one was closed, which leaves 232, or MANY +
  // 2.
  await expect.poll(() => scroll().then(() => open().length), { timeout: PATIENCE }).toBe(MANY + 2)
  expect(new Set(open()).size).toBe(MANY + 2)
  const { rows: stored } = await cloud.sql.query<{ Numero: string }>(
    'select "Numero" from "Ordine" where "Codice" = any($1) order by 1',
    [[latest, missed]],
  )
  // The missed order was placed first and has the lower number, so sorting by number puts it
  // first. In the list it stands last, because its delivery was moved a day later.
  const [missedNumber, latestNumber] = stored.map(({ Numero }) => `#${Numero}`)
  expect(open()).toContain(latestNumber)
  expect(open().at(-1)).toBe(missedNumber)
  // The band needs both an open order and another one. The order closed above is that other one.
  expect([altri.visible, lstOrdini.visible]).toEqual([true, true])
  const others = (): string[] => rows(lstOrdini).map(({ text }) => text.split(' ')[0]!)
  await expect.poll(others, { timeout: PATIENCE }).toContain(gone)
  // What stands below stays in sight, however many come while the line is away.
  await copy(latest, MANY, '29')
  await cloud.sql.query(`update "OrdineNegozio" set "Stato" = 'N'`)
  await screen.refresh.onTick!()
  // Nobody scrolls here: 232 open orders and 230 new copies must make 462 by the refresh alone.
  // Showing fewer would mean hiding the other orders again.
  await expect.poll(() => open().length, { timeout: PATIENCE }).toBe(2 * MANY + 2)
  expect(title()).toBe(`Ordini ricevuti · ${MANY + 2} nuovi`)
  expect([altri.visible, lstOrdini.visible]).toEqual([true, true])
})

test('a merchant is told of a new order wherever he is, but not by a message over the list, which marks it', async () => {
  const { phone, screen } = await openReceived()
  const popup = vi.spyOn(phone, 'popup').mockResolvedValue(null)
  const main = vi.spyOn(Main, 'of')
  // Main is shared by the tests, so it is restored even when a check fails. The popup belongs to
  // this phone alone.
  onTestFinished(() => main.mockRestore())
  const toldOn = (top: object): unknown => {
    // Earlier calls are forgotten first, so undefined means that this very order brought no
    // message.
    popup.mockClear()
    main.mockReturnValue({ stack: { top }, postMessage: vi.fn() } as never)
    showOrderNews(phone, crypto.randomUUID(), true)
    return popup.mock.lastCall?.[0]
  }
  expect(toldOn(screen)).toBeUndefined()
  expect(toldOn({ className: 'ThankYouPage' })).toMatchObject({ type: 'toast', message: 'Nuovo ordine!' })
})

test('a merchant who reads something else hears of an order that came while his line was away, and only once', async () => {
  await cloud.sql.query('truncate "Ordine" cascade')
  await place()
  const { phone } = await openMerchant()
  const popup = vi.spyOn(phone, 'popup').mockResolvedValue(null)
  const main = vi.spyOn(Main, 'of')
  onTestFinished(() => main.mockRestore())
  main.mockReturnValue({ stack: { top: { className: 'Home' } }, postMessage: vi.fn() } as never)
  // The first call only finds out where to start: the order already there doesn't count as new.
  await tellOfMissedOrders(phone)
  expect(phone.newOrders.size).toBe(0)
  const missed = await place()
  await tellOfMissedOrders(phone)
  expect([...phone.newOrders]).toEqual([missed])
  showOrderNews(phone, missed, false)
  await tellOfMissedOrders(phone)
  expect(phone.newOrders.size).toBe(0)
  expect(popup.mock.calls.filter(([{ type }]) => type === 'toast')).toHaveLength(1)

  // Another one comes before he has read the next, and while his page is loaded again.
  const unread = await place()
  await tellOfMissedOrders(phone)
  const { phone: loaded } = await openMerchant()
  // A page loaded again is a new session that has nothing but the cookies of the old one.
  Object.assign(loaded.cookies, phone.cookies)
  recallNewOrders(loaded)
  expect([...loaded.newOrders]).toEqual([unread])
  const later = await place()
  await tellOfMissedOrders(loaded)
  expect([...loaded.newOrders].toSorted()).toEqual([unread, later].toSorted())

  // More than a cookie holds.
  for (let i = 0; i < 100; i++) noteOrder(loaded, crypto.randomUUID(), true)
  const { phone: again } = await openMerchant()
  Object.assign(again.cookies, loaded.cookies)
  recallNewOrders(again)
  expect(again.lastOrder).toBe(loaded.lastOrder)
  expect(again.newOrders.size).toBeGreaterThan(50)
  // None of them is among the latest orders any more.
  await tellOfMissedOrders(again)
  // The hundred keys are random and belong to no stored order, so a look at the latest orders
  // drops them.
  expect(again.newOrders.size).toBe(0)
})

test('a shop whose line falls silent soon reads that its list may be out of date, until the line is back', async () => {
  const { link, screen } = await openReceived()
  const { txtNonAggiornati } = screen.page.content
  // Until it has loaded, answers are still on their way.
  await vi.waitFor(() => expect(screen.line.enabled).toBe(true), PATIENCE)
  const isFine = (): Promise<void> =>
    vi.waitFor(async () => {
      await screen.line.onTick!()
      expect(txtNonAggiornati.visible).toBe(false)
    }, PATIENCE)
  await isFine()

  link.silent = true
  // Only these two timers are faked, and before the tick, so that its time limit runs on the fake
  // clock. Moving that clock by the interval, which equals the limit of 15 seconds, ends the wait
  // at once. Awaiting the tick before that would never finish.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const look = screen.line.onTick!()
  await vi.advanceTimersByTimeAsync(screen.line.interval)
  await look
  // The real timers must be back before the line is checked again, as that waits in real time.
  vi.useRealTimers()
  expect(txtNonAggiornati.visible).toBe(true)

  link.silent = false
  await isFine()
})

test('a list that is opened without a network says so, and comes by itself when there is one again', async () => {
  await cloud.sql.query('truncate "Ordine" cascade')
  await place()
  const { phone } = await signIn(cloud)
  phone.device.networkState = 'none'
  // Only the first request fails. The screen then has to load its orders by the ordinary way once
  // it is filled again.
  const lost = vi.spyOn(Ordine, 'getOrdiniWhere').mockRejectedValueOnce(new InterruptedError())
  const { screen, rows } = openList(phone)
  const isSaid = (): boolean => screen.page.content.elements!.some((element) => 'btnRiprova' in element)
  await expect.poll(isSaid, { timeout: PATIENCE }).toBe(true)
  lost.mockRestore()
  fillPagesAgain(phone)
  await expect.poll(() => rows().length, { timeout: PATIENCE }).toBe(1)
  expect(isSaid()).toBe(false)
})

test('a customer who comes back from a reservation reads the same answer in his list', async () => {
  await cloud.sql.query('truncate "Ordine" cascade')
  const key = await place()
  const answer = (stato: string): Promise<unknown> =>
    cloud.sql.query('update "Ordine" set "StatoAttuale" = $2 where "Codice" = $1', [key, stato])
  await answer('P')
  const { phone } = await signIn(cloud)
  const { screen, rows } = openList(phone)
  const latest = (): string | undefined => rows()[0]?.text
  await expect.poll(latest, { timeout: PATIENCE }).toContain('Prenotazione Aperta')
  await answer('R')
  // No news is sent, and a customer's list has its timers switched off, so coming back is what
  // loads the new state.
  await screen.onBack()
  await expect.poll(latest).toContain('Pren. Rifiutata')
})
