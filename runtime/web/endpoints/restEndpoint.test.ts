// What the endpoints ask of services that aren't OData, and what they make of the answers.

import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { plainText } from '../../../common/texts'
import { History, Line, Order, ordersOfEverybody, Part, registerOrders } from '../../../test/support/orders'
import { PATIENCE } from '../../../test/support/patience'
import { linkPhoneAndCloud } from '../../../test/support/phoneAndCloud'
import { openSession } from '../../../test/support/session'
import { cloudPart, registerCloudParts } from '../../documents/cloudPart'
import { Collection } from '../../documents/collection'
import { documentClass, registerDocuments } from '../../documents/documentClass'
import { defineSchema } from '../../documents/documentSchema'
import { useEndpoint } from '../../documents/endpoints'
import type { EndpointSettings } from '../../documents/endpoints'
import type { FileDriver } from '../../fs/driver'
import type { UrlResponse } from '../../fs/http/types'
import type { Session } from '../../session/session'
import { dataMapLists } from '../../values/runtime'
import { ContentEndpoint } from './contentEndpoint'
import { ODataEndpoint } from './odataEndpoint'
import { RestEndpoint } from './restEndpoint'

/**
 * Runs `RestEndpoint`, `ContentEndpoint` and `ODataEndpoint` against a fake file driver, so that
 * no request leaves the process. The driver writes each request into `sent` as one line of text
 * and takes its reply from the front of `answers`, so the order of the answers has to match the
 * order of the requests. `beforeEach` opens a new session and empties both, and a test then ties
 * classes to an endpoint, mostly through `connect`, before it loads or saves. The two tests with a
 * phone and a cloud bring drivers of their own and leave `sent` alone.
 */
const JSON_TYPE = { 'content-type': 'application/json; charset=utf-8' }
/**
 * 36 characters like a GUID, but 'O' and 'P' are no hexadecimal digits, so `literalOf` puts these
 * keys in quotes.
 */
const [ORDER, PART] = ['O1', 'P1'].map((key) => key.padEnd(36, '0')) as [string, string]

let session: Session
let sent: string[]
/** The answers to the next requests. Without one it is an empty success. */
let answers: (Partial<UrlResponse> | object)[]

/**
 * The slash at the end of the URL is on purpose: the expected paths start with a single one, so
 * the endpoints must not double it. `State` of a part is called `stato` at the service, which
 * shows in bodies, filters and answers alike.
 */
function connect(type: EndpointSettings['type']): void {
  const { application } = session
  for (const documentClass of [Order, Part, Line, History])
    useEndpoint(application, documentClass, {
      type,
      url: 'https://shop.test/api/',
      calls: { close: { takes: { why: 'vc', when: 'da' }, returns: 'i' } },
      names: documentClass === Part ? { State: 'stato' } : {},
    })
}

beforeEach(() => {
  ;({ session } = openSession())
  registerOrders(session.application)
  sent = []
  answers = []
  session.application.fileDriver = {
    async httpRequest({ url }, method, { headers, body } = {}) {
      // The level travels in a header here, and is noted in parentheses between path and body, as
      // in `POST /Orders/Order (9999) {…}`.
      const level = headers?.['child-level']
      const path = url.replace('https://shop.test/api', '')
      sent.push(
        [method, path, ...(level ? [`(${level})`] : []), ...(body ? [plainText(body)] : [])].join(' '),
      )
      // Once the queue is empty, requests succeed with 204, so a test lists answers only as far as
      // they matter.
      const answer = answers.shift() ?? { status: 204 }
      // An object with a `status` is a whole response and goes out as it is; another object or an
      // array becomes the JSON body of a 200. Bare numbers and texts can't be queued, since `in`
      // throws on them, and have to be wrapped in a response.
      return 'status' in answer ? answer : { status: 200, headers: JSON_TYPE, body: JSON.stringify(answer) }
    },
  } as Partial<FileDriver> as FileDriver
})

/**
 * A new order with one new part. The part isn't told its order here, yet the expected bodies
 * contain the key of the parent.
 */
function newOrder(): Order {
  const order = new Order(session, { Code: ORDER, Note: 'Ciao' })
  order.inserted = true
  order.parts.insert({ Code: PART, State: 1 })
  return order
}

test('a plain service gets a request for each document, parents first and deleted ones last', async () => {
  connect(RestEndpoint)
  const order = newOrder()
  expect(await order.save()).toBe(true)
  order.Note = 'Addio'
  order.parts.rows[0]!.State = 2
  expect(await order.save()).toBe(true)
  // Nothing has changed since the save before, so this one succeeds without a request: four saves
  // make two POSTs, two PUTs and two DELETEs.
  expect(await order.save()).toBe(true)
  // Marks the part as well, which is why its DELETE comes along, ahead of that of the order it
  // belongs to.
  order.setDeleted(true)
  expect(await order.save()).toBe(true)
  expect(sent).toEqual([
    `POST /Orders/Order {"@s.type":"Orders.Order","Code":"${ORDER}","Note":"Ciao"}`,
    `POST /Orders/Part {"@s.type":"Orders.Part","Code":"${PART}","Order":"${ORDER}","stato":1}`,
    `PUT /Orders/Order/${ORDER} {"@s.type":"Orders.Order","Note":"Addio"}`,
    `PUT /Orders/Part/${PART} {"@s.type":"Orders.Part","stato":2}`,
    `DELETE /Orders/Part/${PART}`,
    `DELETE /Orders/Order/${ORDER}`,
  ])
})

test('a plain service gives documents, lists and results, or says why not', async () => {
  connect(RestEndpoint)
  // One answer for each request that is really made. The two calls of `rfc` that are rejected
  // below send nothing and so take none; if they did, the 404 would no longer meet the load of
  // 'x'.
  answers = [
    { Code: PART, Order: ORDER, stato: 3 },
    { rows: [{ Code: 'b' }, { Code: 'a' }] },
    { value: 7, status: 200, headers: JSON_TYPE, body: '7' },
    { status: 404 },
    { status: 409, body: 'Troppo tardi' },
    { status: 200, headers: JSON_TYPE, body: '{' },
    { error: new Error('no network'), status: 0 },
  ]
  const part = (await Part.loadByKey(session, PART))!
  expect([part.State, part.loaded]).toEqual([3, true])
  // The request carries no sorting, and the service answers with 'b' before 'a'; the order of the
  // rows is made on this side.
  const list = await Order.loadCollection(session, {}, { orderBy: 'Code' })
  // A phone gets them in this order, too.
  expect(list.rows.map((order) => order?.Code)).toEqual(['a', 'b'])
  // Months count from 0 in `Date`, so this is the first of March, and the type 'da' of `when`
  // leaves the time out of the body.
  expect(await part.rfc('close', ['x', new Date(2026, 2, 1)])).toBe(7)
  await expect(part.rfc('close', [1, 2, 3])).rejects.toThrow('Too many parameters: expected at most 2')
  await expect(part.rfc('open', [])).rejects.toThrow('Invalid method')
  expect(await Part.loadByKey(session, 'x')).toBeNull()
  part.State = 4
  // The elements are evaluated from left to right, so the save is over before the other two are
  // read. A refused change stays pending: `updated` is still true, and the text of the answer
  // becomes the error of the row.
  expect([await part.save(), part.rowError, part.updated]).toEqual([false, 'Troppo tardi', true])
  await expect(Order.loadCollection(session, {})).rejects.toThrow('Error while parsing JSON response: ')
  await expect(Order.loadCollection(session, {})).rejects.toThrow('no network')
  expect(sent.slice(0, 4)).toEqual([
    `GET /Orders/Part/${PART}`,
    'GET /Orders/Order',
    `POST /Orders/Part/${PART}/close {"why":"x","when":"2026-03-01"}`,
    'GET /Orders/Part/x',
  ])
})

// The service ignores what is sought and sends everything. Of the orders only 'a' has the note; of
// the parts 'p' belongs to order 'b', 'r' has the state 1, which isn't above 1, and 'q' remains.
test('of all that a plain service sends, a list takes what it wants, and an order its own parts alone', async () => {
  connect(RestEndpoint)
  answers = [
    [{ Code: 'a', Note: 'Ciao' }, { Code: 'b' }],
    [
      { Code: 'p', Order: 'b', stato: 3 },
      { Code: 'q', Order: 'a', stato: 2 },
      { Code: 'r', Order: 'a', stato: 1 },
    ],
  ]
  const found = await Order.loadCollection(session, { Note: 'Ciao' })
  const order = found.rows[0]!
  order.parts.addFilter('State', '>1')
  await order.parts.load()
  expect([found.length, order.Code, order.parts.rows.map((part) => part?.Code)]).toEqual([1, 'a', ['q']])
})

test('a service of the other kind gets whole trees, answers with the key, and names lists by their class', async () => {
  connect(ContentEndpoint)
  // The first answer is a bare key as JSON, which the order takes over and hands on to its part.
  // The third names its lists by class, also inside the order, and has a `do_Shop` that the load
  // has to put up with.
  answers = [
    'NEW'.padEnd(36, '0'),
    {},
    { Order: [{ Code: 'x', do_Shop: {}, Part: [{ Code: 'y', stato: 1 }] }] },
  ].map((answer) =>
    typeof answer === 'string' ? { status: 200, headers: JSON_TYPE, body: JSON.stringify(answer) } : answer,
  )
  const order = newOrder()
  expect(await order.save()).toBe(true)
  expect([order.Code, order.parts.rows[0]!.Order]).toEqual(['NEW'.padEnd(36, '0'), order.Code])
  order.Note = null
  expect(await order.save({ childLevel: 0 })).toBe(true)
  order.Code = ORDER
  // A changed key makes this save fail before anything is sent: `sent` has no line for it. The old
  // key is then restored.
  expect(await order.save({ childLevel: 0 })).toBe(false)
  order.restoreOriginal(0)
  const [found] = await Order.loadCollection(session, { Note: 'è' }, { maxRows: 5, childLevel: 1 })
  expect(found?.parts.rows[0]?.State).toBe(1)
  // By now the answers are used up and an empty 204 comes back. Only the request counts here, so a
  // failure of the load is swallowed.
  await Order.loadCollection(session, {}).catch(() => undefined)
  expect(sent).toEqual([
    `POST /Orders/Order (9999) {"@s.type":"Orders.Order","Code":"${ORDER}","Note":"Ciao","Part":[{"Code":"${PART}","Order":"${ORDER}","stato":1}]}`,
    `PUT /Orders/Order (0) {"@s.type":"Orders.Order","Code":"${order.Code}","Note":null}`,
    'GET /Orders/Order?Note=%C3%A8&$top=5 (1)',
    'GET /Orders/Order?Code=.',
  ])
})

// Both collections hold the class `Address`, after which the body names its lists. They have to be
// joined, homes before offices, as a second list under the same name would displace the first.
test('two lists of the same class go there as one', async () => {
  const address = defineSchema({ name: 'Test.Address', properties: { Street: { type: 'vc', key: true } } })
  const collections = { homes: { of: 'Test.Address' }, offices: { of: 'Test.Address' } }
  const Person = documentClass(defineSchema({ name: 'Test.Person', collections }))
  registerDocuments(session.application, [documentClass(address), Person])
  useEndpoint(session.application, Person, { type: ContentEndpoint, url: 'https://shop.test/api' })
  const person = new Person(session)
  person.inserted = true
  for (const name of ['homes', 'offices'] as const) person.getColl(name).insert({ Street: name })
  expect(await person.save()).toBe(true)
  expect(sent).toEqual([expect.stringContaining('"Address":[{"Street":"homes"},{"Street":"offices"}]')])
})

const DONE = { status: 204 }
const FAILED = { status: 500, body: 'No' }

test('after a failure only that is sent which the service doesn’t have yet', async () => {
  connect(RestEndpoint)
  const order = newOrder()
  answers = [DONE, FAILED]
  // The order was stored and is no longer new, while its part, whose request failed, still is. The
  // next save therefore posts the part alone.
  expect([await order.save(), order.inserted, order.parts.rows[0]!.inserted]).toEqual([false, false, true])
  expect(await order.save()).toBe(true)
  order.setDeleted(true)
  answers = [DONE, FAILED]
  // Now the part is deleted at the service and leaves the list, but the order is refused. The save
  // after this repeats only the DELETE of the order.
  expect([await order.save(), order.parts.length, order.rowError]).toEqual([false, 0, 'No'])
  expect(await order.save()).toBe(true)
  const requests = sent.map((request) => request.split(' ').slice(0, 2).join(' '))
  expect(requests).toEqual([
    'POST /Orders/Order',
    'POST /Orders/Part',
    'POST /Orders/Part',
    `DELETE /Orders/Part/${PART}`,
    `DELETE /Orders/Order/${ORDER}`,
    `DELETE /Orders/Order/${ORDER}`,
  ])
})

test.each([RestEndpoint, ContentEndpoint, ODataEndpoint])(
  '%o never hears of new documents that were deleted again',
  async (type) => {
    connect(type)
    const order = newOrder()
    // New and deleted at once: the service can't know this part, so a save drops it from the list
    // without a request.
    order.parts.insert({ Code: 'gone', State: 2 }).deleted = true
    expect([await order.save(), order.parts.length]).toEqual([true, 1])
    expect(sent.join()).not.toContain('gone')
    // A new array is enough, since the driver reads the variable anew with each request.
    sent = []
    const lost = newOrder()
    lost.deleted = true
    expect([await lost.save(), sent]).toEqual([true, []])
  },
)

// The first save stops at the failed 2 and doesn't even validate the third row. The second leaves
// out the stored 1, sends 2, validates null and fails without sending it. The third sends 3, and
// only then does `afterSave` run, because the whole list is stored.
test('a list is stored document by document, each as it would be alone, between the hooks of the list', async () => {
  connect(RestEndpoint)
  const validated: unknown[] = []
  registerCloudParts(session.application, [
    cloudPart(Part, { onValidate: ({ State }) => void validated.push(State) }),
  ])
  const list = new Collection(session, Part)
  list.beforeSave = () => sent.push('before')
  list.afterSave = () => sent.push('after')
  for (const State of [1, 2, null]) list.insert({ Order: ORDER, State })
  answers = [DONE, FAILED]
  expect(await list.save()).toBe(false)
  expect(await list.save()).toBe(false)
  list.rows[2]!.State = 3
  expect(await list.save()).toBe(true)
  // Shortens each request to the digit of its state; the entries of the hooks don't match and stay
  // as they are.
  expect(sent.map((request) => request.replace(/.*"stato":(\d).*/, '$1'))).toEqual([
    'before',
    '1',
    '2',
    'before',
    '2',
    'before',
    '3',
    'after',
  ])
  expect(validated).toEqual([1, 2, 2, null, 3])
})

// `remoteSide` of the document goes before the endpoint of its class: the path starts with `/old`,
// which only the settings made here contain.
test('one document can be kept elsewhere than the others of its class', async () => {
  connect(RestEndpoint)
  const settings = { type: ContentEndpoint, url: 'https://shop.test/api/old' }
  const part = new Part(session, { Code: PART, Order: ORDER, State: 1 })
  Object.assign(part, { inserted: true, remoteSide: new ContentEndpoint(session, settings) })
  expect(await part.save()).toBe(true)
  expect(sent).toEqual([expect.stringContaining('POST /old/Orders/Part')])
})

// The change of the key goes to the address with the old one. After that save the new key counts
// as the old one, so the DELETE goes to `PART`, although `Code` has been set back to `ORDER` in
// the meantime.
test.each([RestEndpoint, ODataEndpoint])('%o asks for a document by its old key', async (type) => {
  connect(type)
  answers = [{ Code: ORDER }, DONE]
  const order = (await Order.loadByKey(session, ORDER))!
  order.Code = PART
  expect(await order.save()).toBe(true)
  order.Code = ORDER
  order.deleted = true
  expect(await order.save()).toBe(true)
  // Takes the first key in each line, which is that of the path; a new key in the body comes later
  // and doesn't count.
  const keys = sent.map((request) => /[OP]10+/.exec(request)?.[0])
  expect(keys).toEqual([ORDER, ORDER, PART])
})

// The plain service is asked for all parts, the second kind gets the parent's key and the filter
// as parameters, and OData goes through the address of the order, so that its filter is left with
// the state alone.
test.each([
  [RestEndpoint, '/Orders/Part'],
  [ContentEndpoint, `/Orders/Part?Order=${ORDER}&stato=>1`],
  [ODataEndpoint, `/Order('${ORDER}')/parts?$filter=stato gt 1`],
])('%o asks for the children that their list wants', async (type, path) => {
  connect(type)
  const order = new Order(session, { Code: ORDER })
  order.loaded = true
  order.parts.addFilter('State', '>1')
  // One answer for all three: `ODataEndpoint` throws without an array in `value`, and
  // `ContentEndpoint` looks for a list named like the class.
  answers = [{ value: [], Part: [] }]
  await order.parts.load()
  expect(sent.map(decodeURIComponent)).toEqual([`GET ${path}`])
})

test('an OData service gets GUIDs and dates without quotes, and several keys with their names', async () => {
  const properties = {
    Id: { type: 'id', key: true, length: 36 },
    Day: { type: 'da', key: true },
    Until: { type: 'dt' },
    Text: { type: 'vc' },
  } as const
  class Shift extends documentClass(defineSchema({ name: 'Test.Shift', properties })) {}
  registerDocuments(session.application, [Shift])
  useEndpoint(session.application, Shift, { type: ODataEndpoint, url: 'https://shop.test/api' })
  // Fixes the zone, as the expected offsets of +01:00 would otherwise depend on where the test
  // runs.
  session.locale.timeZone = 'Europe/Rome'
  const id = crypto.randomUUID()
  const day = session.locale.moment([2026, 2, 1]).toDate()
  const sentShift = { Id: id, Day: '2026-03-01', Until: '2026-03-01T12:00:00+01:00', Text: 'Alba' }
  answers = [sentShift, DONE, { value: [] }]
  const shift = (await Shift.loadByKey(session, { Id: id, Day: day }))!
  expect(shift.Until).toEqual(new Date('2026-03-01T11:00Z'))
  shift.Text = ''
  expect(await shift.save()).toBe(true)
  // Phones send dates as texts.
  const where = { column: 'Day', is: 'gt', value: '2026-03-01' } as const
  // 12:00 UTC is 13:00 in Rome. As that isn't midnight, `Until` is compared with `eq`; midnight
  // would stand for the whole day and give a range. The criteria of the list come first, then
  // `where`.
  await Shift.loadCollection(session, { Id: id, Until: new Date('2026-03-01T12:00Z') }, { where })
  expect(sent.map((request) => decodeURIComponent(request).replaceAll(id, 'ID'))).toEqual([
    'GET /Shift(Id=ID,Day=2026-03-01)',
    expect.stringContaining('PATCH /Shift(Id=ID,Day=2026-03-01)'),
    'GET /Shift?$filter=((Id eq ID) and (Until eq 2026-03-01T13:00:00.000+01:00)) and (Day gt 2026-03-01)',
  ])
})

// The service heeds nothing but `$skip` and sends all rows from there on, more than a page holds.
// Without `$skip`, `Number(null)` gives 0 and thus the whole list. Either way the phone must get
// the right rows.
test.each([RestEndpoint, ODataEndpoint])('%o gives a phone the pages that it asks for', async (type) => {
  const all = Array.from({ length: 9 }, (_, i) => ({ Code: String(i), Note: String(i) }))
  const { phone } = linkPhoneAndCloud({
    register(application) {
      registerOrders(application)
      if (application.isOffline()) return
      registerCloudParts(application, ordersOfEverybody)
      useEndpoint(application, Order, { type, url: 'https://shop.test/api/' })
      application.fileDriver = {
        async httpRequest({ url }) {
          const value = all.slice(Number(new URL(url).searchParams.get('$skip')))
          return { status: 200, headers: JSON_TYPE, body: JSON.stringify({ value }) }
        },
      } as Partial<FileDriver> as FileDriver
    },
  })
  phone.asksCloud = true
  Object.assign(phone.sync!, { serverUrl: 'cloud', enabled: true })
  await vi.waitFor(() => expect(phone.sync!.connectionStatus).toBe('connected'), PATIENCE)
  const { offset, keyset } = dataMapLists.dataPagingModes
  for (const pagingMode of [offset, keyset]) {
    const list = new Collection(phone, Order)
    await list.load({ pagingMode, pageSize: 2, orderBy: 'Code' })
    // Pages count from 0 and are loaded out of order: with 2 rows each, page 3 starts at row 6 and
    // page 1 at row 2, which are the rows checked below.
    for (const page of [3, 1]) await list.loadPage(page)
    expect([0, 2, 6].map((i) => list.rows[i]?.Note)).toEqual(['0', '2', '6'])
  }
  phone.sync!.enabled = false
})

test('a second try of a phone says no more than the first, so that the service fills in the same', async () => {
  const bodies: unknown[] = []
  const { phone } = linkPhoneAndCloud({
    register(application) {
      registerOrders(application)
      if (application.isOffline()) return
      registerCloudParts(application, ordersOfEverybody)
      useEndpoint(application, Order, { type: RestEndpoint, url: 'https://shop.test/api/' })
      application.fileDriver = {
        httpRequest: (_url, _method, { body } = {}) =>
          Promise.resolve(bodies.push(body) === 1 ? { status: 503, body: 'Later' } : { status: 204 }),
      } as Partial<FileDriver> as FileDriver
    },
  })
  phone.asksCloud = true
  Object.assign(phone.sync!, { serverUrl: 'cloud', enabled: true })
  // Registered at once instead of written at the end, so that the connection is closed even if an
  // expectation fails.
  onTestFinished(() => void (phone.sync!.enabled = false))
  // Without parts, so that each save makes exactly one request: the first gets the 503, the second
  // the 204.
  const order = new Order(phone, { Code: ORDER })
  order.inserted = true
  expect([await order.save(), await order.save()]).toEqual([false, true])
  // Checks two things: that there were two requests, and that the second body equals the first,
  // with no value added in between.
  expect(bodies).toEqual([bodies[0], bodies[0]])
})
