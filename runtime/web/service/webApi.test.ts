// The web API as programs meet it, with the orders of a shop in a real database.

import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { Comanda } from '../../../test/support/comanda'
import { comanda, riga } from '../../../test/support/comanda.cloud'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { TOWN_LAUNCHER } from '../../../test/support/customers'
import { placeOrders } from '../../../test/support/shopOrders'
import { basic, openProgram, ORIGIN } from '../../../test/support/webApi'
import type { Program, ProgramRequest } from '../../../test/support/webApi'
import { temporaryPassword } from '../../../app/data/accounts/accedi.cloud'
import { Utente } from '../../../app/data/accounts/utente'
import { Negozio as NegozioTable, NegozioTag } from '../../../app/tables/shopTables'
import { toBase64 } from '../../../common/buffers'
import { cloudPart, registerCloudParts } from '../../documents/cloudPart'
import { documentClass, registerDocuments } from '../../documents/documentClass'
import { columnsOf, defineSchema } from '../../documents/documentSchema'
import { valueList } from '../../values/valueList'

/**
 * Sends requests to the web API and checks status, headers and body, and in places the database
 * afterwards. One cloud is opened for all tests, with five orders of the shop that gino works for
 * and at least one of another shop. The tests share these data and run in order, so one that adds
 * an order removes it again, and one that changes gino's password puts it back. Bottega, Etichetta
 * and Insegna exist only here, to try rights, hooks, operations, lists of children and
 * inheritance.
 */
const size = valueList({ Piccola: { v: 'S', n: 'Bottega piccola' }, Grande: { v: 'L', n: 'Bottega grande' } })

/** Everybody may read these shops and add tags to them. */
class Bottega extends documentClass(
  defineSchema({
    name: 'Test.Bottega',
    model: 'DBVyk',
    table: 'Negozio',
    properties: { ...columnsOf(NegozioTable), NomeBreve: { type: 'vc', valueList: size } },
    collections: { tag: { of: 'Test.Etichetta', keys: { IDNegozio: 'Codice' } } },
    remoteMethods: { saluta: {} },
  }),
) {
  /**
   * Programs reach this through the call entry of its cloud part, which names and types the
   * arguments. A body may give them in another order: the test sends quando before chi.
   */
  saluta(chi: string, quando: Date): string {
    return `${this.Nome} saluta ${chi} nel ${quando.getFullYear()}`
  }
}

/**
 * Through uguali one tag leads to equal tags of other shops, so a deletion that goes two levels
 * down reaches beyond the shop where it began.
 */
class Etichetta extends documentClass(
  defineSchema({
    name: 'Test.Etichetta',
    model: 'DBVyk',
    table: 'NegozioTag',
    properties: columnsOf(NegozioTag),
    // The same tag of all shops.
    collections: { uguali: { of: 'Test.Etichetta', keys: { Tag: 'Tag' } } },
    remoteMethods: {},
  }),
) {}

/** A tag that writes itself in capitals. */
class Insegna extends Etichetta {
  /**
   * Only the name differs from Etichetta's definition, so both classes keep their documents in
   * NegozioTag.
   */
  static override readonly schema = defineSchema({ ...Etichetta.schema.definition, name: 'Test.Insegna' })

  /**
   * The capitals show which class saved a tag: saldi comes back as SALDI only if the type named in
   * the body was used.
   */
  override onValidate(): void {
    this.Tag = this.Tag!.toUpperCase()
  }
}

/**
 * A page token in the right form, but its last document is a Bottega. Sent with a request for
 * Comanda, it must be refused as a bad $skiptoken.
 */
const PAGE_OF_ANOTHER_CLASS = toBase64(
  JSON.stringify({ after: JSON.stringify({ '@s.type': 'Test.Bottega' }), size: 5 }),
)

const everybody = { rows: 'everybody', columns: 'all' } as const
/**
 * Only Codice and NomeBreve of a Bottega may be written, so a Nome in a body is left as it was.
 * There is no right to insert or delete one.
 */
const botteghe = [
  cloudPart(Bottega, {
    webApi: {
      load: 'everybody',
      update: { rows: 'everybody', columns: ['Codice', 'NomeBreve'] },
      call: { saluta: { by: 'everybody', takes: { chi: 'vc', quando: 'da' }, returns: 'vc' } },
      // Compares the whole header, so only the request that adds ;x to it fails here. That shows
      // how an error thrown by a hook reaches the program.
      onRequest: (_session, { headers }) => {
        if (headers.accept === 'application/json;odata.metadata=none;x') throw new Error('Non così')
      },
      // Copies the answer's own headers before it adds one; without the copy, those that the
      // answer already had would be lost.
      onAnswer: (_session, answer) => ({ ...answer, headers: { ...answer.headers, 'x-shop': '1' } }),
    },
  }),
  cloudPart(Etichetta, {
    webApi: { load: 'parent', insert: everybody, update: everybody, delete: 'everybody' },
  }),
]

const insegna = cloudPart(Insegna, { webApi: { load: 'parent', insert: everybody } })

let cloud: AppCloud
let ask: Program
let shops: { own: string; foreign: string }
/** The keys of the shop's orders by their numbers, and that of another shop's. */
const keys = new Map<string, string>()

beforeAll(async () => {
  cloud = await openAppCloud({
    install: installTown,
    // The document classes are registered in every application that gets here, their cloud parts
    // only in one that isn't offline.
    register(application) {
      registerDocuments(application, [Comanda, Bottega, Etichetta, Insegna])
      if (!application.isOffline()) registerCloudParts(application, [comanda, riga, ...botteghe, insegna])
    },
  })
  shops = await placeOrders(cloud.sql, 5)
  // All orders of other shops get the one name foreign, so if there are several, the map keeps the
  // last row's key. Own orders go by their Numero, 1 to 5.
  const { rows } = await cloud.sql.query<{ name: string; key: string }>(
    `select case when p."IDNegozio" = $1 then o."Numero" else 'foreign' end "name", p."Codice" "key"
     from "OrdineNegozio" p join "Ordine" o on o."Codice" = p."IDOrdine"`,
    [shops.own],
  )
  for (const { name, key } of rows) keys.set(name, key)
  ask = openProgram(cloud.application())
})
afterAll(() => cloud.close())

/**
 * The request is spread last, so a case with as: undefined takes the name away and asks as a
 * stranger.
 */
const gino = (path: string, request?: ProgramRequest) => ask(path, { as: 'gino', ...request })
/**
 * Only values are encoded. Names such as $filter stay readable, while %, & and + in a filter can't
 * be taken for parts of the address.
 */
const query = (options: Record<string, string>): string =>
  `?${Object.entries(options)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join('&')}`

interface Row {
  readonly Numero: string
  readonly righe?: readonly { readonly Quantita: number }[]
}
/**
 * An error has no value in its body and gives an empty list, so tests that expect nothing must
 * check the status too.
 */
const rowsOf = ({ body }: { body: object }): readonly Row[] => (body as { value?: Row[] }).value ?? []
/**
 * One string tells both which orders came and in which order: 314 means order 3, then 1, then 4.
 */
const numbers = (answer: { body: object }): string =>
  rowsOf(answer)
    .map(({ Numero }) => Numero)
    .join('')

// Totale is ten times the number for the orders that these cases single out, so above 20 and up to
// 40 finds 3 and 4. Order 4 is of 5 March at 12:00 in the town, which is 11:00 in UTC. A space
// before 01:00 stands where a plus sign was decoded away. Comparison minds capitals unless tolower
// is used, % and _ are ordinary characters, and a null in a list doesn't empty its negation, as
// NOT IN would in plain SQL.
test.each([
  ['Totale gt 20 and Totale le 40', '34'],
  ["Numero eq '2' or Totale eq 50", '25'],
  ["not (Stato eq 'Nuovo')", '135'],
  ["Stato ne 'Nuovo' and not contains(Cliente, '3')", '15'],
  ["contains(Cliente,'& figli')", '12345'],
  ["startswith(tolower(Cliente), tolower('ROSSI')) and endswith(Cliente, '5')", '5'],
  ["indexof(tolower(Cliente), tolower('figli 4')) gt -1", '4'],
  ["indexof(Cliente,'4') eq -1", '1235'],
  ["substringof('4',Cliente) eq true", '4'],
  ["tolower(Cliente) eq 'rossi & figli 1'", '1'],
  ["Cliente eq 'rossi & figli 1'", ''],
  ["Cliente eq 'Rossi' or Cliente eq 'Rossi & Figli 1'", '1'],
  ["contains(Cliente,'%') or contains(Cliente,'_')", ''],
  ["Numero in ('1', '5')", '15'],
  ["not (Numero in ('1', null))", '2345'],
  ['DataOrdine ge 2026-03-05', '45'],
  ['DataOrdine ge 2026-03-05T12:00:00 01:00', '45'],
  ["DataOrdine lt '2026-03-03T12:00:00+01:00'", '1'],
  ['2026-03-05T11:00:00Z eq DataOrdine', '4'],
  ['IDCoupon eq null and Prenotazione ne true', '12345'],
  ['IDCoupon ne null', ''],
  ['isof(Prova.Comanda)', '12345'],
])('$filter=%s', async (filter, found) => {
  const answer = await gino(`/Comanda${query({ $filter: filter, $orderby: 'Numero' })}`)
  // The status is compared along with the numbers, because a refused filter would also give an
  // empty string and pass where nothing should be found.
  expect([answer.status, numbers(answer)]).toEqual([200, found])
})

// Sorted by Stato and then by falling Totale, the orders stand as 5, 3, 1, 4, 2. Skipping one and
// taking three leaves 3, 1, 4.
test('a program gets what it asks for, in its order, with the children that it names', async () => {
  const options = {
    $orderby: 'Stato,Totale desc',
    $skip: '1',
    $top: '3',
    $select: 'Numero,righe',
    $count: 'true',
  }
  const answer = await gino(`/Comanda${query({ ...options, $expand: 'righe' })}`)
  expect(numbers(answer)).toBe('314')
  // The count is that of all matching orders, before $skip and $top: 5, though three rows come.
  expect(answer.body).toMatchObject({
    '@odata.context': `${ORIGIN}/odata/$metadata#Comanda`,
    '@odata.count': 5,
  })
  // Order 2 is still left, but the program has got the three that it asked for, so no link may
  // offer more.
  expect(answer.body).not.toHaveProperty('@odata.nextLink')
  // toEqual allows no further property, so this also proves that $select leaves out everything but
  // Numero and righe.
  expect(rowsOf(answer)[0]).toEqual({ Numero: '3', righe: [expect.objectContaining({ Quantita: 3 })] })
  // With $top=0 a program learns the number of orders without getting any.
  const none = await gino('/Comanda?$top=0&$count=true')
  expect(none.body).toMatchObject({ '@odata.count': 5, value: [] })
  // Under $count the answer is bare text, not JSON. Orders 2 and 4 are the new ones.
  expect((await gino("/Comanda/$count?$filter=Stato eq 'Nuovo'")).text).toBe('2')
  // The options also work on the children of one document: here the filter looks at the lines of
  // order 4.
  expect(rowsOf(await gino(`/Comanda(${keys.get('4')})/righe?$filter=Quantita gt 3`))).toHaveLength(1)
})

// Five orders in pages of two make 54, 32 and 1. In the second case $top=4 ends the links after 12
// and 34, though order 5 is left; the encoded & of its filter has to survive in each link.
test('pages follow each other by their links, and end', async () => {
  for (const [path, all, count] of [
    ['/Comanda?$orderby=DataOrdine desc', '54321', 3],
    ["/Comanda?$filter=contains(Cliente,'%26 ')&$top=4&$orderby=Numero", '1234', 2],
  ] as const) {
    const pages: string[] = []
    let next: string | undefined = path
    while (next) {
      // The page size stands second in the header, so it must be found among other preferences. It
      // is sent again with every page.
      const answer = await gino(next, { headers: { prefer: 'return=minimal, odata.maxpagesize=2' } })
      pages.push(numbers(answer))
      // The link is a full address, while gino takes a path below the service's root. Without a
      // link, next is undefined and the loop ends.
      next = (answer.body['@odata.nextLink'] as string | undefined)?.replace(`${ORIGIN}/odata`, '')
    }
    expect([pages.join(''), pages.length]).toEqual([all, count])
  }
})

test('a spreadsheet gets a table, in which nothing that customers write counts as a formula', async () => {
  // One value holds all that needs care in a cell: a leading equals sign, a comma and quotes.
  // Order 5 keeps this name in the tests that follow.
  await cloud.sql.query(`update "Ordine" set "CognomeDestinatario" = '=1+1, "x"' where "Numero" = '5'`)
  const { text, headers } = await gino(
    '/Comanda.csv?$select=Numero,Totale,DataOrdine,Cliente&$filter=Totale ge 40',
  )
  expect(headers['content-type']).toContain('text/csv')
  // Each line ends in CR LF, so without trimEnd the split would give one empty row too many.
  const [titles, ...rows] = text.trimEnd().split('\r\n')
  // The program selected Numero first, but Totale leads, as the columns keep the order of the
  // class.
  expect(titles).toBe('\u{feff}Totale,Numero,DataOrdine,Cliente')
  // Nothing was asked about the order of rows, so they are sorted before the comparison.
  expect(rows.toSorted((a, b) => a.localeCompare(b))).toEqual([
    '40,4,2026-03-05 12:00:00,Rossi & Figli 4',
    `50,5,2026-03-06 12:00:00,"'=1+1, ""x"""`,
  ])
})

test('programs add, change and delete documents, and get them as they are afterwards', async () => {
  const { own: IDNegozio } = shops
  // Importo, Stato and Cliente aren't in the body that is sent, yet the answer has them: it shows
  // the document as saved, not an echo of the request.
  const made = await gino('/Comanda', {
    method: 'POST',
    body: { IDNegozio, Totale: 12.5, '@odata.type': '#Prova.Comanda' },
  })
  expect(made).toMatchObject({
    status: 201,
    body: { Totale: 12.5, Importo: 12.5, Stato: 'Nuovo', Cliente: 'Al banco' },
  })
  const path = `/Comanda(${String(made.body.Codice)})`
  // The location is the address of the new document, and the same path serves for the changes
  // below.
  expect(made.headers.location).toBe(`${ORIGIN}/odata${path}`)
  const change = (method: string, body: object, headers = {}) => gino(path, { method, body, headers })
  // What the shop may not write stays, also when a program sends everything back.
  expect(await change('PATCH', { ...made.body, Stato: 'InLavorazione', Totale: 1 })).toMatchObject({
    status: 200,
    body: { Stato: 'InLavorazione', Totale: 12.5 },
  })
  // PUT lacks Totale here, and the amount isn't emptied, since the shop may not write it.
  expect(await change('PUT', { Stato: 'Spedito' })).toMatchObject({
    status: 200,
    body: { Stato: 'Spedito', Totale: 12.5 },
  })
  // $select also shortens the answer to a change: beside the context only Stato comes back.
  const short = await gino(`${path}?$select=Stato`, { method: 'PATCH', body: { Stato: 'Chiuso' } })
  expect(short.body).toEqual({ '@odata.context': expect.any(String) as string, Stato: 'Chiuso' })
  // Programs that can't send PATCH may send POST and name the real method in a header. With
  // return=minimal the answer has no body, hence 204 instead of 200.
  const minimal = await change(
    'POST',
    { Stato: 'Chiuso' },
    { 'x-http-method': 'PATCH', prefer: 'return=minimal' },
  )
  expect(minimal).toMatchObject({ status: 204, text: '' })
  expect((await gino(path)).body).toMatchObject({ Stato: 'Chiuso' })
  // This also restores the five orders that the last test counts.
  expect((await gino(path, { method: 'DELETE' })).status).toBe(204)
  expect((await gino(path)).status).toBe(404)
})

test('operations get their arguments in their types', async () => {
  // The name of the class and that of the operation are joined by two underscores. The body may be
  // left out when there are no arguments.
  const call = (name: string, body?: object) => gino(`/Comanda__${name}`, { method: 'POST', body })
  expect((await call('daFare')).body).toMatchObject({
    '@odata.context': expect.stringContaining('Edm.Int32'),
    value: 2,
  })
  // 12:00 at +01:00 is 11:00 in UTC, hence the 11 in the result: the text has become a moment,
  // with its zone taken into account.
  const { body } = await call('prepara', { entro: '2026-03-01T12:00:00+01:00', numeri: '1, 2' })
  expect(body).toMatchObject({ value: '1, 2 entro le 11' })
})

test('strangers have what is for everybody, with names for values, and as much about it as they want', async () => {
  const [known] = rowsOf(
    await ask("/Bottega?$top=1&$select=Codice,Nome&$filter=Nome ge 'D'"),
  ) as unknown as Bottega[]
  const path = `/Bottega(${known!.Codice})`
  // Enorme isn't a name in the list of values, so the change is refused as a bad value.
  expect((await ask(path, { method: 'PATCH', body: { NomeBreve: 'Enorme' } })).status).toBe(400)
  // Programs write and read the name Grande, not its v, which is L. Nome is sent too, but isn't
  // among the columns that may be written; it is passed over without an error.
  const changed = await ask(path, { method: 'PATCH', body: { NomeBreve: 'Grande', Nome: 'Altro' } })
  expect(changed).toMatchObject({ status: 200, body: { NomeBreve: 'Grande', Nome: known!.Nome } })
  // Filters take the same names for values as bodies do.
  expect(rowsOf(await ask("/Bottega?$filter=NomeBreve eq 'Grande'"))).toHaveLength(1)
  // The address names the key, so a whole body may lack it.
  expect((await ask(path, { method: 'PUT', body: { NomeBreve: 'Piccola' } })).status).toBe(200)

  // HTML stands first in the header, but JSON further on is enough for an answer. Full metadata
  // adds the type and the addresses of the document.
  const full = await ask(path, { headers: { accept: 'text/html, application/json;odata.metadata=full' } })
  const id = `${ORIGIN}/odata${path}`
  expect(full.body).toMatchObject({ '@odata.type': '#Test.Bottega', '@odata.id': id, '@odata.editLink': id })
  expect(full.headers['x-shop']).toBe('1')
  const bare = { accept: 'application/json;odata.metadata=none', prefer: 'omit-values=nulls' }
  const { body } = await ask(path, { headers: bare })
  // Neither annotations nor empty properties may be left when the program wants no metadata and no
  // nulls.
  expect(Object.entries(body).filter(([name, value]) => name.includes('@') || value === null)).toEqual([])
  // The added ;x makes the header equal to the one for which the hook throws, and the hook's own
  // text must arrive.
  expect((await ask(path, { headers: { accept: `${bare.accept};x` } })).body).toMatchObject({
    error: { message: 'Non così' },
  })

  const call = (name: string) =>
    ask(`${path}/${name}`, { method: 'POST', body: { quando: '2026-03-01', chi: 'Ada' } })
  // The operation may be named with or without its namespace; answerFor cuts off all up to the
  // last dot.
  for (const name of ['saluta', 'Test.saluta'])
    expect((await call(name)).body.value).toBe(`${known!.Nome} saluta Ada nel 2026`)
  // close isn't among the operations in the cloud part, so the name is refused even with the
  // namespace.
  expect((await call('Test.close')).status).toBe(400)
})

test('children in a body are changed, added, and with PUT the others go', async () => {
  const [shop] = rowsOf(await ask('/Bottega?$top=1&$expand=tag&$orderby=Nome desc')) as unknown as Bottega[]
  // The names are sorted, since the order of the children in the answer isn't what is tested.
  const change = async (method: string, ...names: string[]): Promise<unknown[]> => {
    const tag = names.map((Tag) => ({ Tag }))
    const { body } = await ask(`/Bottega(${shop!.Codice})`, { method, body: { tag } })
    return (body.tag as { Tag: string }[]).map(({ Tag }) => Tag).toSorted()
  }
  // An empty list in a PUT takes all tags away, which gives the steps below a known start.
  expect(await change('PUT')).toEqual([])
  expect(await change('PATCH', 'a', 'b')).toEqual(['a', 'b'])
  // PATCH only adds and changes: b exists already and isn't doubled, c is new, and a stays though
  // the body doesn't name it.
  expect(await change('PATCH', 'b', 'c')).toEqual(['a', 'b', 'c'])
  // Lists of children have pages, too. The tags c, b, a in twos give cb and then a.
  const pages: string[] = []
  for (let path: string | undefined = `/Bottega(${shop!.Codice})/tag?$orderby=Tag desc`; path;) {
    const { body } = await ask(path, { headers: { prefer: 'odata.maxpagesize=2' } })
    pages.push((body.value as { Tag: string }[]).map(({ Tag }) => Tag).join(''))
    path = (body['@odata.nextLink'] as string | undefined)?.replace(`${ORIGIN}/odata`, '')
  }
  expect(pages).toEqual(['cb', 'a'])
  // PUT makes the list equal to the body, so a and c go.
  expect(await change('PUT', 'b')).toEqual(['b'])
  // What is below those that go also goes, as far as the program says.
  const sql = 'select 1 from "NegozioTag" where "Tag" = \'b\''
  // Gives every shop the tag b. This shop has it already, which would otherwise break the insert.
  await cloud.sql.query(`insert into "NegozioTag" select 'b', "Codice" from "Negozio" on conflict do nothing`)
  // The first level removes the shop's own b, the second follows uguali from there to the same tag
  // of the other shops, so no b is left.
  await ask(`/Bottega(${shop!.Codice})?childLevel=2`, { method: 'PUT', body: { tag: [] } })
  expect((await cloud.sql.query(sql)).rows).toEqual([])
  // The body may name a class that extends that of the list.
  const add = (type: string) =>
    ask(`/Bottega(${shop!.Codice})`, {
      method: 'PATCH',
      body: { tag: [{ '@odata.type': type, Tag: 'saldi' }] },
    })
  // Bottega doesn't extend Etichetta, so it can't stand in a list of them.
  expect((await add('#Test.Bottega')).body.error).toMatchObject({
    message: 'Class Test.Bottega not extend Test.Etichetta',
  })
  expect((await add('#Test.Insegna')).body.tag).toEqual(
    expect.arrayContaining([expect.objectContaining({ Tag: 'SALDI' })]),
  )
})

// Unless a case says otherwise, gino asks. The first cases part 401 from 403: a stranger who lacks
// a right is asked for a name, ada has given hers and gets 403, and for a class without a service
// no name would help. The path /constructor must not find what every object inherits, and sixty
// open brackets must end as a malformed filter rather than as an internal error. An expected text
// of nothing accepts any message.
test.each<[ProgramRequest & { path: string }, number, string?]>([
  // A program without a name is only asked for one where that could help.
  [{ path: '/Comanda', as: undefined }, 401, 'no right to load'],
  [{ path: '/Comanda', as: undefined, headers: { authorization: basic('gino', 'Gino') } }, 401, 'Wrong'],
  [{ path: '/Comanda', as: undefined, headers: { authorization: 'Bearer x' } }, 401, 'Wrong'],
  [{ path: '/Comanda', as: 'ada' }, 403, 'no right to load'],
  [{ path: '/Negozio', as: undefined }, 403, "Class 'Negozio' does not have"],
  [{ path: '/OrdineDettaglio' }, 403, 'does not have'],
  [{ path: '/constructor' }, 403, 'does not have'],
  [{ path: '/Comanda/Numero' }, 400, "'Numero' is not a valid value for property 'Codice'"],
  [{ path: `/Comanda/${crypto.randomUUID()}` }, 404, 'not found'],
  [{ path: "/Comanda('x')" }, 400, "'x' is not a valid value for property 'Codice'"],
  [{ path: '/Comanda(Numero=1)' }, 400, "Property 'Numero' is not a primary key"],
  [{ path: '/Comanda(%)' }, 400, 'Malformed'],
  [{ path: '/Comanda?$filter=Nome eq 1' }, 400, "Property 'Nome' is unknown"],
  [{ path: '/Comanda?$filter=Totale eq' }, 400, 'Malformed'],
  [{ path: `/Comanda?$filter=${'('.repeat(60)}` }, 400, 'Malformed'],
  [{ path: "/Comanda?$filter=Totale eq 'molto'" }, 400, "'molto' is not a valid value"],
  [{ path: '/Comanda?$filter=Totale eq Importo' }, 501, 'Totale eq Importo'],
  [{ path: '/Comanda?$filter=Totale add 1 eq 2' }, 501, 'Totale add 1'],
  [{ path: "/Comanda?$filter=contains(Totale,'1')" }, 501],
  [{ path: '/Comanda?$filter=righe/any(r:r/Quantita gt 1)' }, 501],
  [{ path: '/Comanda?$orderby=Nome' }, 400, "'Nome' is unknown"],
  [{ path: '/Comanda?$top=-1' }, 400, "-1 is not a valid value for option '$top'"],
  [{ path: '/Comanda?$skiptoken=x' }, 400, '$skiptoken'],
  [{ path: `/Comanda?$skiptoken=${PAGE_OF_ANOTHER_CLASS}` }, 400, '$skiptoken'],
  [{ path: '/Comanda?$search=x' }, 501, '$search'],
  [{ path: '/Comanda?x=1' }, 400, "Option 'x' is unknown"],
  [{ path: '/Comanda', headers: { accept: 'application/xml' } }, 406, 'application/xml'],
  [{ path: '/Comanda', body: {} }, 400, 'only expected for save'],
  [{ path: '/Comanda', method: 'POST' }, 400, 'Missing body'],
  [
    { path: '/Comanda', method: 'POST', body: {}, headers: { 'content-type': 'text/plain' } },
    415,
    'text/plain',
  ],
  [{ path: '/Comanda', method: 'POST', body: '{' }, 400, 'Malformed'],
  [{ path: '/Comanda?x=1', method: 'POST', body: {} }, 400, "Option 'x' is unknown"],
  [
    { path: '/Comanda', method: 'POST', body: { Totale: 'molto' } },
    400,
    "not a valid value for property 'Totale'",
  ],
  [{ path: '/Comanda', method: 'POST', body: { Totale: 1 } }, 403, 'no right to insert'],
  [{ path: '/Comanda', method: 'POST', body: { '@odata.type': '#Prova.X' } }, 400, 'Class Prova.X not found'],
  [{ path: '/Comanda', method: 'DELETE' }, 400, 'Unknown error'],
  [{ path: "/Comanda('x')?zut=1", method: 'DELETE' }, 400, "Option 'zut' is unknown"],
  [{ path: '/Comanda', method: 'TRACE' }, 501, 'TRACE'],
  [{ path: '/Comanda__daFare' }, 405, 'requires a POST'],
  [{ path: '/Comanda__chiama', method: 'POST' }, 400, "Method 'chiama' is unknown"],
  [{ path: '/Comanda__daFare', method: 'POST', body: { x: 1 } }, 400, "Parameter 'x' is unknown"],
  [{ path: '/$batch', method: 'POST', body: 'x' }, 501, '$batch'],
])('%j is refused with %i', async ({ path, ...request }, status, text = '') => {
  const answer = await gino(path, request)
  expect([answer.status, answer.body.error]).toEqual([
    status,
    expect.objectContaining({ message: expect.stringContaining(text) }),
  ])
  // The header that makes a client ask for a password must come with 401 and with no other status.
  expect('www-authenticate' in answer.headers).toBe(status === 401)
})

test('a program may ask many things at once, until the password is another one', async () => {
  // Thirty requests start together. The set folds equal statuses, so a single 200 means that not
  // one of them was turned away.
  const ask30 = async () => {
    const answers = await Promise.all(Array.from({ length: 30 }, () => gino('/Comanda/$count')))
    return [...new Set(answers.map(({ status }) => status))]
  }
  expect(await ask30()).toEqual([200])
  const { rows } = await cloud.sql.query(`select "Pwd" from "Utente" where "Username" = 'gino'`)
  // The stored password changes behind the API's back, and the very next request has to notice,
  // even after thirty good ones.
  await cloud.sql.query(`update "Utente" set "Pwd" = 'x' where "Username" = 'gino'`)
  expect((await gino('/Comanda')).status).toBe(401)
  // Puts the old value back, as the later tests sign in as gino again.
  await cloud.sql.query(`update "Utente" set "Pwd" = $1 where "Username" = 'gino'`, [rows[0].Pwd])
  expect(await ask30()).toEqual([200])
})

test('a temporary password ends for programs, too, after two hours at most', async () => {
  // Registered before the clock is changed, so the real one returns even if the test fails.
  onTestFinished(() => void vi.useRealTimers())
  // Only Date is replaced. Timers keep running, so whatever waits on them doesn't hang.
  const at = (time: string) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(`2026-12-24T${time}Z`) })
  at('10:59:59')
  const session = (await cloud.connect({ launcher: TOWN_LAUNCHER })).cloudSession()
  const [user] = await Utente.loadCollection(session, { Username: 'gino' })
  const headers = { authorization: basic('gino', await temporaryPassword(session, user!)) }
  // Made at 10:59:59, the password still works an hour later and is refused at 12:00:00, so this
  // one lasts an hour and a second.
  const answers: number[] = []
  for (const time of ['10:59:59', '11:59:59', '12:00:00']) {
    at(time)
    answers.push((await ask('/Comanda/$count', { headers })).status)
  }
  expect(answers).toEqual([200, 200, 401])
})

test('a shop reaches nothing of another, whichever way it asks', async () => {
  const foreign = `/Comanda(${keys.get('foreign')})`
  // Reads the other shop's rows straight from the database, past all rights, to compare them
  // before and after.
  const stored = async () =>
    (await cloud.sql.query('select * from "OrdineNegozio" where "IDNegozio" = $1', [shops.foreign])).rows
  const before = await stored()
  // All four get 404, the same as for a key that nobody has, so the answer doesn't tell that the
  // order exists.
  for (const [path, request] of [
    [foreign],
    [`${foreign}/righe`],
    [foreign, { method: 'PATCH', body: { Stato: 'Chiuso' } }],
    [foreign, { method: 'DELETE' }],
  ] as [string, ProgramRequest?][])
    expect((await gino(path, request)).status, path).toBe(404)
  // A new order can't be put into another shop by naming that shop in the body.
  const taken = { IDNegozio: shops.foreign, Totale: 1 }
  expect((await gino('/Comanda', { method: 'POST', body: taken })).status).toBe(403)
  // Nor does a POST with the key of an order that exists elsewhere take it over, even when it
  // names the own shop.
  const copied = { IDNegozio: shops.own, Totale: 1, Codice: keys.get('foreign') }
  expect((await gino('/Comanda', { method: 'POST', body: copied })).status).toBe(403)
  // The condition holds for every order there is, but the rights narrow it to the five of the own
  // shop.
  expect(numbers(await gino(`/Comanda?$filter=IDNegozio eq ${shops.foreign} or Totale ge 0`))).toHaveLength(5)
  expect(await stored()).toEqual(before)
})
