// Published programs, which nobody here wrote, at the address of the real server.

import { o } from 'odata'
import pg from 'pg'
import { ODataQuery } from 'ts-odata-client'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { LAUNCHER } from '../../app/served/town/tenant'
import { installTown, PASSWORDS } from '../support/borgochiaro'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { placeOrders } from '../support/shopOrders'
import { basic } from '../support/webApi'

let server: TestHost
let service: string
let shop: string

const LOGIN = { authorization: basic('gino', PASSWORDS.gino) }

beforeAll(async () => {
  server = await startTestHost({ install: installTown, environment: { LAUNCHER_ID: LAUNCHER } })
  service = `${server.origin}/odata/`
  const sql = new pg.Client(server.database.url)
  await sql.connect()
  shop = (await placeOrders(sql, 5)).own
  await sql.end()
})
afterAll(() => server.stop())

interface Order {
  readonly Codice: string
  readonly Numero: string
  readonly DataOrdine: Date
  readonly Stato: string
  readonly righe: readonly { readonly NomeProdotto: string }[]
}

test('one program reads a shop’s orders since a day, page by page', async () => {
  const requestInit = () => ({ headers: { ...LOGIN, prefer: 'odata.maxpagesize=2' } })
  const orders = ODataQuery.forV4<Order>(`${service}Comanda`, { requestInit })
    .filter((order) => order.DataOrdine.$greaterThanOrEqualTo(new Date('2026-03-03T00:00:00+01:00')))
    .orderBy((order) => order.DataOrdine)
  const numbers: string[] = []
  for await (const { Numero } of orders) numbers.push(Numero)
  expect(numbers).toEqual(['2', '3', '4', '5'])
})

test('another one has their lines, and adds, changes, deletes and calls', async () => {
  const client = o(service, { headers: { ...LOGIN, 'content-type': 'application/json' } })
  const asked = { $filter: "Stato eq 'Nuovo'", $orderby: 'Numero desc', $expand: 'righe' }
  const [first] = (await client.get('Comanda').query(asked)) as Order[]
  expect(first).toMatchObject({ Numero: '4', righe: [{ NomeProdotto: 'Focaccia' }] })
  const { Codice } = (await client.post('Comanda', { IDNegozio: shop, Totale: 8 }).query()) as Order
  const waiting = (): Promise<unknown> => client.post('Comanda__daFare', {}).query()
  expect(await waiting()).toBe(3)
  expect(await client.patch(`Comanda('${Codice}')`, { Stato: 'Chiuso' }).query()).toMatchObject({
    Stato: 'Chiuso',
  })
  expect(await waiting()).toBe(2)
  await client.delete(`Comanda('${Codice}')`).query()
  await expect(client.get(`Comanda('${Codice}')`).query()).rejects.toMatchObject({ status: 404 })
})

test('a spreadsheet first asks what is there, and browsers don’t ask for other sites', async () => {
  const ask = async (method: string, headers: object = LOGIN): Promise<number> =>
    (await fetch(`${service}Comanda.csv`, { method, headers: { ...headers } })).status
  expect([await ask('OPTIONS', {}), await ask('HEAD', {}), await ask('HEAD'), await ask('GET')]).toEqual([
    204, 401, 200, 200,
  ])
  expect(await ask('GET', { ...LOGIN, 'sec-fetch-site': 'cross-site' })).toBe(403)
  expect((await fetch(`${server.origin}/odatabase`)).status).toBe(404)
})
