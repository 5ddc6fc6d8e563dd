// One installation of the sample app works with the orders of another as if they were its own.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { Comanda } from '../../../test/support/comanda'
import { comanda, riga } from '../../../test/support/comanda.cloud'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown, PASSWORDS } from '../../../test/support/borgochiaro'
import { placeOrders } from '../../../test/support/shopOrders'
import { openProgram, ORIGIN } from '../../../test/support/webApi'
import { dataMapLists } from '../../values/runtime'
import type { Application } from '../../application/application'
import { registerCloudParts } from '../../documents/cloudPart'
import { Collection } from '../../documents/collection'
import { registerDocuments } from '../../documents/documentClass'
import { useEndpoint } from '../../documents/endpoints'
import type { EndpointSettings } from '../../documents/endpoints'
import type { Session } from '../../session/session'
import { ODataEndpoint } from './odataEndpoint'
import { RestEndpoint } from './restEndpoint'

let cloud: AppCloud
/**
 * The shop to which the new orders of the tests belong.
 */
let shop: string
let url: string
/** Runs before the service answers. */
let meanwhile: (() => void) | undefined

/**
 * Makes the first installation reachable over HTTP. Each request goes to `program` without its
 * "/odata", so "/odata/Comanda" arrives there as "/Comanda".
 */
const server = createServer((request, response) => {
  const answer = async (): Promise<void> => {
    const headers = request.headers as Record<string, string>
    const body = await text(request)
    const {
      status,
      headers: sent,
      text: said,
    } = await program(request.url!.replace('/odata', ''), {
      method: request.method!,
      headers,
      body,
    })
    // The first installation has finished its work by now, but the second still waits for the
    // answer. That is the moment in which a test can change a document during its save.
    meanwhile?.()
    // The program writes addresses with ORIGIN. They must name this server's own port, or links to
    // the next page would lead nowhere.
    response.writeHead(status, sent).end(said.replaceAll(ORIGIN, new URL(url).origin))
  }
  // Breaks the connection, so that a failure reaches the caller as an error and doesn't leave it
  // waiting.
  answer().catch((error: Error) => response.destroy(error))
})
let program: ReturnType<typeof openProgram>

// The order counts: the orders and the program need the open cloud, and the address needs the
// port, which is known only once the server listens. Port 0 lets the system pick a free one.
beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    register(application) {
      registerDocuments(application, [Comanda])
      if (!application.isOffline()) registerCloudParts(application, [comanda, riga])
    },
  })
  shop = (await placeOrders(cloud.sql, 5)).own
  program = openProgram(cloud.application())
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/odata/`
})
afterAll(async () => {
  server.close()
  await cloud.close()
})

/** The second installation. */
function openSecond(password = PASSWORDS.gino, more: Partial<EndpointSettings> = {}): Application {
  // A new application on the same cloud, whose Comanda documents come through the endpoint. `more`
  // stands after the defaults and can replace the type or the address, but not `calls`, which
  // follow it.
  const application = cloud.application()
  useEndpoint(application, Comanda, {
    type: ODataEndpoint,
    url,
    authentication: { username: 'gino', password },
    ...more,
    calls: { daFare: { returns: 'i' }, prepara: { takes: { numeri: 'vc', entro: 'dt' }, returns: 'vc' } },
  })
  return application
}

function open(...settings: Parameters<typeof openSecond>): Session {
  const session = openSecond(...settings).createSession('second')
  session.isSS = true
  // Ties the session to the running test, so `open` can only be called inside one.
  onTestFinished(async () => {
    await session.terminate({ force: true })
  })
  return session
}

/**
 * Joins the order numbers, so '135' means the orders 1, 3 and 5 in just this sequence. It also
 * takes the plain records of an answer.
 */
const numbers = (found: Iterable<Comanda>): string => Array.from(found, ({ Numero }) => Numero).join('')

// The rows show how filters are read. The array [20, 40] finds two orders with one of these
// totals, while the text '20:40' is a range with both ends and adds order 3. Order 4 is of 5 March
// at 11:00, and '>05/03/2026' leaves it out, so the whole day is excluded. An empty array finds
// nothing, and its negation everything.
test.each([
  [{ Stato: 'C' }, {}, '135'],
  [{ Cliente: 'Rossi & Figli 2' }, {}, '2'],
  [{ Cliente: 'rossi' }, { useQBE: true }, '12345'],
  [{ Cliente: '*5;*3' }, { useQBE: true }, '35'],
  [{ Totale: '>30', Stato: '#N' }, { useQBE: true }, '5'],
  [{ Totale: '20:40' }, { useQBE: true }, '234'],
  [{ DataOrdine: '04/03/2026;>05/03/2026' }, { useQBE: true }, '35'],
  [{ IDCoupon: '.' }, { useQBE: true }, ''],
  [{ Totale: 'molto' }, { useQBE: true }, ''],
  [{ Totale: [20, 40] }, {}, '24'],
  [{}, { where: { not: { column: 'Numero', is: 'in', value: ['1', '2'] } } as const }, '345'],
  [{ Totale: [] }, {}, ''],
  [{}, { where: { not: { column: 'Numero', is: 'in', value: [] } } as const }, '12345'],
])('finds %j (%j)', async (filter, options, found) => {
  const session = open()
  session.locale.setLanguage('it')
  expect(numbers(await Comanda.loadCollection(session, filter, { ...options, orderBy: 'Numero' }))).toBe(
    found,
  )
})

test('loads page by page, by key, and with children', async () => {
  const session = open()
  const list = new Collection(session, Comanda)
  list.dataPagingMode = dataMapLists.dataPagingModes.keyset
  Object.assign(list, { dataPageSize: 2, dataPagingPreCount: true, orderBy: 'Numero desc' })
  await list.load()
  // The count made beforehand gives the length 5, although only the first page of two rows is
  // there.
  expect([list.length, numbers([...list])]).toEqual([5, '54'])
  await list.loadPage(1)
  await list.loadPage(2)
  expect(numbers([...list])).toBe('54321')
  const { Codice } = list.rows[1]!
  // With `childLevel` 1 the rows of the order come along; further down, without it, `righe` has to
  // be loaded by itself.
  const order = (await Comanda.loadByKey(session, Codice, { childLevel: 1 }))!
  expect([order.Numero, order.DataOrdine, order.righe.length]).toEqual([
    '4',
    new Date('2026-03-05T11:00:00Z'),
    1,
  ])
  const { righe } = (await Comanda.loadByKey(session, Codice))!
  await righe.load()
  expect(righe.rows.map((row) => row?.getColumn('Quantita'))).toEqual([4])
  // An unknown key gives null, not an error.
  expect(await Comanda.loadByKey(session, crypto.randomUUID())).toBeNull()
})

test.each([ODataEndpoint, RestEndpoint])(
  'programs get the same list of the second installation, page by page, if they have a right to it (%o)',
  async (type) => {
    // Here the second installation is itself asked as a service and gets its orders from the first
    // through the endpoint, so each request passes through both.
    const ask = openProgram(openSecond(PASSWORDS.gino, { type, resource: 'Comanda' }))
    const pages: unknown[] = []
    // $skip=1 leaves out order 5, but the count stays 5. Pages of two give '43' and '21'; the
    // second is full and still has a next link, which leads to an empty page that ends the loop.
    let next: string | undefined = '/Comanda?$orderby=Numero desc&$skip=1&$count=true'
    while (next) {
      const { body } = await ask(next, { as: 'gino', headers: { prefer: 'odata.maxpagesize=2' } })
      pages.push([body['@odata.count'], numbers(body.value as Comanda[])])
      next = (body['@odata.nextLink'] as string | undefined)?.replace(`${ORIGIN}/odata`, '')
    }
    expect(pages).toEqual([
      [5, '43'],
      [5, '21'],
      [5, ''],
    ])
    expect((await ask('/Comanda')).status).toBe(401)
    const last = await ask("/Comanda?$filter=Numero eq '5'", { as: 'gino' })
    expect(last.body.value).toMatchObject([{ DataOrdine: '2026-03-06T11:00:00.000Z' }])
  },
)

test('saves, calls, and hears why something can’t be done', async () => {
  const session = open()
  const order = new Comanda(session, { IDNegozio: shop, Totale: 9.5 })
  // Marks the order as new, so that `save` inserts it.
  order.inserted = true
  // The service fills in what is missing.
  expect([await order.save({ revalidate: false }), order.getDocErrors()]).toEqual([true, ''])
  expect(order).toMatchObject({ Cliente: 'Al banco', Importo: 9.5, inserted: false, loaded: true })
  expect(await Comanda.daFare(session)).toBe(3)
  // The apostrophe has to survive the way to the service and back, and the date has to arrive as a
  // date.
  expect(await Comanda.prepara(session, "l'1", new Date('2026-03-01T12:00:00Z'))).toBe("l'1 entro le 12")

  // What the user does while the service works on it stays a change.
  order.Stato = 'L'
  // Runs when the service has already stored 'L'.
  meanwhile = () => (order.Stato = 'S')
  expect(await order.save()).toBe(true)
  meanwhile = undefined
  // The original value is the one the service has stored, and the later 'S' still counts as
  // unsaved.
  expect([order.getOriginalValue('Stato'), order.Stato, order.updated]).toEqual(['L', 'S', true])
  order.MsgPrenotazioneRifiutata = '\0'
  // A value that the service refuses makes `save` return false and fills `rowError`; it doesn't
  // throw.
  expect(await order.save()).toBe(false)
  expect(order.rowError).toContain('not a valid value')
  // The tests share one database, and a later one expects exactly five orders, so this one has to
  // go.
  order.deleted = true
  expect(await order.save()).toBe(true)
  expect(await Comanda.loadByKey(session, order.Codice)).toBeNull()
  await expect(Comanda.chiama(session)).rejects.toThrow('Invalid method')
  // A wrong password shows only at the first request; opening the session still works.
  await expect(Comanda.loadCollection(open('x'), {})).rejects.toThrow('Wrong name or password')
})

test('an endpoint that speaks plainly can do the same', async () => {
  const session = open(PASSWORDS.gino, {
    type: RestEndpoint,
    resource: 'Comanda',
    // Changes the method just before the request leaves.
    beforeRequest(request) {
      // The service would empty what isn't sent.
      if (request.method === 'PUT') request.method = 'PATCH'
    },
  })
  const list = await Comanda.loadCollection(session, {}, { orderBy: 'Numero desc' })
  expect(list.uiRows.map((order) => order?.Numero)).toEqual(['5', '4', '3', '2', '1'])
  const order = (await Comanda.loadByKey(session, list.uiRows[0]!.Codice))!
  order.MsgPrenotazioneRifiutata = 'Chiuso'
  expect(await order.save()).toBe(true)
  // Loads the order anew, as the document in hand would show the text even if it had not been
  // stored.
  expect((await Comanda.loadByKey(session, order.Codice))?.MsgPrenotazioneRifiutata).toBe('Chiuso')
  // It takes the names of a list's values for the values.
  const made = new Comanda(session, { IDNegozio: shop, Totale: 1, Stato: 'Nuovo' })
  made.inserted = true
  expect(await made.save({ revalidate: false })).toBe(true)
  expect(await Comanda.daFare(session)).toBe(3)
  // Leaves the five orders of the start behind.
  made.deleted = true
  expect(await made.save()).toBe(true)
})
