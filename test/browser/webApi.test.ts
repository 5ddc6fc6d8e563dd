// Published programs, which nobody here wrote, at the address of the real server.

import { o } from 'odata'
import { ODataQuery } from 'ts-odata-client'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startTestHost } from '../support/host'
import type { TestHost } from '../support/host'
import { ADA, openSampleDatabase } from '../support/sampleShops'
import { basic } from '../support/webApi'

let server: TestHost
let service: string

const LOGIN = { authorization: basic(ADA.login, ADA.password) }

beforeAll(async () => {
  server = await startTestHost()
  service = `${server.origin}/odata/`
  // The sales are written straight into the database. Sale n has a total of 10 * n and is placed
  // at noon n days after 1 March: the first on the 2nd, the sixth on the 7th. Numbers 2, 4 and 6
  // are new, and 1 to 5 are Ada's.
  const sql = await openSampleDatabase(server.database.url)
  // Every second one is new, and somebody else has sold the last.
  await sql.query(
    `with sold as (insert into sale (id, seller, customer, total, state, placed)
       select gen_random_uuid(), case when n < 6 then $1 else 'gino' end, 'Rossi & Figli ' || n, 10 * n,
         case when n % 2 = 0 then 'N' else 'D' end, timestamptz '2026-03-01 12:00+01' + n * interval '1 day'
       from generate_series(1, 6) n returning id)
     insert into "saleLine" (id, sale, article, pieces) select gen_random_uuid(), id, 'Focaccia', 2 from sold`,
    [ADA.login],
  )
  await sql.end()
})
afterAll(() => server.stop())

/**
 * The answers are cast to this and not checked. The lines come along only when a request expands
 * them.
 */
interface Sold {
  readonly id: string
  readonly customer: string
  readonly total: number
  readonly placed: Date
  readonly state: string
  readonly lines: readonly { readonly article: string }[]
}

test('one program reads what its user has sold since a day, page by page', async () => {
  // With two sales to a page, the four that are expected take more than one request, and the loop
  // below has to follow from page to page.
  const requestInit = () => ({ headers: { ...LOGIN, prefer: 'odata.maxpagesize=2' } })
  const sales = ODataQuery.forV4<Sold>(`${service}Sale`, { requestInit })
    .filter((sale) => sale.placed.$greaterThanOrEqualTo(new Date('2026-03-03T00:00:00+01:00')))
    .orderBy((sale) => sale.placed)
  const totals: number[] = []
  for await (const { total } of sales) totals.push(total)
  // The first sale, of 2 March, is before the day asked for, and the sixth with its 60 is somebody
  // else's. That leaves numbers 2 to 5.
  expect(totals).toEqual([20, 30, 40, 50])
})

test('another one has their lines, and adds, changes, deletes and calls', async () => {
  const client = o(service, { headers: { ...LOGIN, 'content-type': 'application/json' } })
  // The filter uses the name "New", while the table holds "N".
  const asked = { $filter: "state eq 'New'", $orderby: 'total desc', $expand: 'lines' }
  const [first] = (await client.get('Sale').query(asked)) as Sold[]
  // Ada's new sales are 2 and 4, and the larger total comes first. Were the sales of others
  // included, number 6 would lead.
  expect(first).toMatchObject({ customer: 'Rossi & Figli 4', lines: [{ article: 'Focaccia' }] })
  const { id } = (await client.post('Sale', { seller: ADA.login, total: 8 }).query()) as Sold
  const waiting = (): Promise<unknown> => client.post('Sale__waiting', {}).query()
  // Numbers 2 and 4 and the one just added, which counts as waiting although it was sent without a
  // state.
  expect(await waiting()).toBe(3)
  expect(await client.patch(`Sale('${id}')`, { state: 'Done' }).query()).toMatchObject({ state: 'Done' })
  expect(await waiting()).toBe(2)
  // Deleting it also leaves the sales as they were before this test.
  await client.delete(`Sale('${id}')`).query()
  await expect(client.get(`Sale('${id}')`).query()).rejects.toMatchObject({ status: 404 })
})

test('a spreadsheet first asks what is there, and browsers don’t ask for other sites', async () => {
  // The login goes along unless other headers are given, so an empty object asks as a stranger.
  const ask = async (method: string, headers: object = LOGIN): Promise<number> =>
    (await fetch(`${service}Sale.csv`, { method, headers: { ...headers } })).status
  expect([await ask('OPTIONS', {}), await ask('HEAD', {}), await ask('HEAD'), await ask('GET')]).toEqual([
    204, 401, 200, 200,
  ])
  // The login is right here, and the header alone leads to the refusal.
  expect(await ask('GET', { ...LOGIN, 'sec-fetch-site': 'cross-site' })).toBe(403)
  // A path that merely begins with the same letters doesn't belong to the service.
  expect((await fetch(`${server.origin}/odatabase`)).status).toBe(404)
})
