// From the cart to the order: phones of customers in the invented town.

import pg from 'pg'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { generateUID36 } from '../../../common/ids'
import { isRecord } from '../../../common/values'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import {
  addLine,
  choose,
  findProducts,
  request,
  signIn,
  TOWN_LAUNCHER,
} from '../../../test/support/customers'
import type { Product } from '../../../test/support/customers'
import { PATIENCE } from '../../../test/support/patience'
import type { Session } from '../../../runtime'
import { inTown } from '../../library/dates'
import { vlStatoOrdine } from '../../valueLists/app'
import { Utente } from '../accounts/utente'
import { Carrello } from './cart/carrello'
import { Ordine } from './ordine'
import { OrdineNegozio } from './ordineNegozio'
import type { OrderRequest, OrderChoices } from './checkout/orderRequest'

/**
 * Opened once for all tests. Changes to shops, products or merchants therefore last beyond a test,
 * unless it takes them back itself.
 */
let cloud: AppCloud
/**
 * Signed in anew before each test. The helper `checkout` reads this variable, so a test that
 * assigns another phone orders from that one.
 */
let phone: Session
/** Simple ones of one shop, the cheapest first. */
let products: Product[]

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
  products = await findProducts(cloud)
})
afterAll(() => cloud.close())
beforeEach(async () => {
  // The cascade also empties the tables whose foreign keys lead to these two. Since no order is
  // left, the numbers in each test begin at 000001 again.
  await cloud.sql.query('truncate "Carrello", "Ordine" cascade')
  // Some tests use up a coupon, and a used one would be refused in the next test.
  await cloud.sql.query('update "Coupon" set "Usato" = false')
  phone = (await signIn(cloud)).phone
})

/**
 * The row type is only what the caller claims. Nothing checks it against the columns of the query.
 */
async function rows<T>(text: string, values: unknown[] = []): Promise<T[]> {
  return (await cloud.sql.query(text, values)).rows as T[]
}

/**
 * The request holds the lines and the total of the cart, so the products must have been added
 * before this is called.
 */
async function checkout(
  others: Partial<OrderChoices> & { TipoConsegna?: number } = {},
): Promise<OrderRequest> {
  return request(phone, await choose(cloud.sql, products[0]!.IDNegozio, others))
}

/**
 * One row for each order, with counts of what was stored along with it. The casts matter: the
 * driver gives `numeric` and `bigint` as strings, which wouldn't equal the numbers in the
 * expectations.
 */
const countOrders = (): Promise<unknown[]> =>
  rows(`select o."Numero", o."Totale"::float, (select count(*)::int from "OrdineDettaglio" d where d."IDOrdine" = o."Codice") lines,
               (select count(*)::int from "StoricoStatoOrdine" s join "OrdineNegozio" p on p."Codice" = s."IDOrdineNegozio"
                 where p."IDOrdine" = o."Codice") history,
               (select count(*)::int from "PuntoOrdine" p where p."IDOrdine" = o."Codice") points
          from "Ordine" o order by 1`)

test('everybody reads the products of an order as they stood in the cart', async () => {
  const { IDNegozio } = products[0]!
  for (const { Codice } of products.slice(0, 9)) await addLine(phone, Codice)
  // The names are read before the order is sent, because sending it empties the cart. Their order
  // of creation is the one expected in the lines, the receipt and the mail.
  const names = [...(await Carrello.loadCollection(phone, {}, { orderBy: 'DataCreazione' }))].map(
    ({ NomeProdotto }) => NomeProdotto!,
  )
  const sent = await checkout()
  expect(await Ordine.inviaOrdine(phone, sent)).toMatchObject({ EsitoBool: true })
  // There is no condition, so every merchant gets this shop. It happens before gino signs in, so
  // that his session belongs to it.
  await rows('update "Esercente" set "IDNegozio" = $1', [IDNegozio])
  const { phone: merchant } = await signIn(cloud, 'gino')
  const lines = (await Ordine.apri(phone, sent.Codice))!.getColl('collDettaglio')
  expect(Array.from(lines, (line) => line.getColumn('NomeProdotto'))).toEqual(names)
  for (const text of [
    await OrdineNegozio.getTestoScontrinoNew(merchant, sent.Codice, IDNegozio),
    await Ordine.getHtmlOrdine(merchant, sent.Codice, IDNegozio),
  ]) {
    // The printer has room for so many letters.
    const places = names.map((name) => text.indexOf(name.slice(0, 12)))
    // The places must already be ascending, which means that both texts keep the order of the
    // cart. Twelve letters are enough to find a name, and fit: `1x ` leaves 17 of the 20 columns
    // on the receipt.
    expect(places).toEqual(places.toSorted((a, b) => a - b))
  }
})

test('an order costs what the catalogue says, and stays one however often it is sent', async () => {
  const [first, second] = products
  await addLine(phone, first!.Codice, { Quantita: 3 })
  await addLine(phone, second!.Codice)
  const sent = await checkout()
  // Three of the first product and one of the second at catalogue prices, plus 2 for the delivery.
  const Totale = first!.Prezzo * 3 + second!.Prezzo + 2
  expect(sent.Totale).toBe(Totale)
  const isPlaced = (): Promise<boolean> => Ordine.cercaInviato(phone, sent.Codice)
  expect(await isPlaced()).toBe(false)
  // All three are sent at the same time with the same key, as a phone does that repeats a request
  // without having had an answer.
  const answers = await Promise.all([sent, sent, sent].map((again) => Ordine.inviaOrdine(phone, again)))
  expect(await isPlaced()).toBe(true)
  // Two digits and then a counter of six. The cast is needed because the matcher has no useful
  // type of its own.
  const Numero = expect.stringMatching(/^\d\d000001$/) as string
  expect(answers).toEqual(answers.map(() => ({ EsitoBool: true, Testo: '', Codice: sent.Codice, Numero })))
  // A single row with two lines, one entry of history and one of points: the two repeated requests
  // have added nothing to it.
  expect(await countOrders()).toEqual([{ Numero, Totale, lines: 2, history: 1, points: 1 }])
  expect((await Carrello.loadCollection(phone, {})).length).toBe(0)
  // Another phone still shows this cart.
  const late = await Ordine.inviaOrdine(phone, { ...sent, Codice: crypto.randomUUID() })
  // A new key doesn't make a new order when the cart has already been ordered. The answer names
  // the number under which that happened.
  expect(late.Testo).toContain(`con il numero ${answers[0]!.Numero}`)

  await addLine(phone, first!.Codice, { Quantita: 3 })
  const next = await Ordine.inviaOrdine(phone, await checkout())
  // The counter has moved by one only, so neither the repeated requests nor the late phone have
  // used up a number.
  expect(next.Numero).toMatch(/^\d\d000002$/)
  const listed = await Ordine.getOrdiniWhere(phone, null, '', 10, 0, false)
  // The highest number comes first, although that order was placed last.
  expect(Array.from(listed, (ordine) => ordine.Numero)).toEqual([next.Numero, answers[0]!.Numero])
})

test('an order with a coupon asks the database at most 30 times', async () => {
  // Makes the coupon valid for this shop from yesterday until tomorrow and for any amount,
  // whatever the installed data say.
  await rows(
    `update "Coupon" set "IDNegozio" = $1, "SpesaMinima" = 0, "ValiditaDal" = now() - interval '1 day',
            "ValiditaAl" = now() + interval '1 day' where "CodeCoupon" = 'VENERDI'`,
    [products[0]!.IDNegozio],
  )
  await addLine(phone, products[0]!.Codice, { Quantita: 5 })
  const sent = await checkout({ CodCoupon: 'VENERDI' })
  // The spy lets the queries through and only records them. It is set after the checkout was
  // prepared, so just the statements of placing the order are counted, for every client of this
  // process.
  const query = vi.spyOn(pg.Client.prototype, 'query')
  // Restores the method even when an expectation fails. Otherwise the later tests would go on
  // recording.
  onTestFinished(() => query.mockRestore())
  expect(await Ordine.inviaOrdine(phone, sent)).toMatchObject({ EsitoBool: true })
  // The driver accepts a plain text or an object that holds the text, and both occur as first
  // argument.
  const statements = query.mock.calls.map(([asked]) => String(isRecord(asked) ? asked.text : asked))
  const commit = statements.findIndex((text) => text.includes('commit;'))
  // Without this check a missing commit would give -1, and the limit below would hold for nothing:
  // -1 + 3 is 2.
  expect(commit).toBeGreaterThan(0)
  // Afterwards it reads the number, and gives the lock back.
  expect(commit + 3).toBeLessThanOrEqual(30)
})

test('what the customer would not expect is refused, and leaves cart and orders as they are', async () => {
  await addLine(phone, products[0]!.Codice, { Quantita: 5 })
  // Each case below changes one valid request. That it is valid is shown at the end, where it is
  // accepted unchanged.
  const fine = await checkout()
  // Spreading a change over the request replaces `scelte` as a whole, so the other choices have to
  // be copied into it.
  const changed = (scelte: Partial<OrderChoices>): Partial<OrderRequest> => ({
    scelte: { ...fine.scelte, ...scelte },
  })
  const total = "Il totale è cambiato: controlla l'ordine e invialo di nuovo."
  const kind = 'Il tipo di consegna scelto non è più disponibile: scegline un altro.'
  // The change, the expected message, and the choice that the answer points to. Where the third is
  // missing it is undefined, which `toEqual` treats like an absent property.
  const cases: [Partial<OrderRequest>, string, scelta?: keyof OrderChoices][] = [
    [{ Totale: 1 }, total],
    [{ righe: fine.righe.map((riga) => ({ ...riga, Quantita: 1 })) }, total],
    [{ righe: [] }, total],
    [{ ...changed({ CodCoupon: 'USATO' }), Totale: 1 }, `Coupon USATO non valido<br>${total}`],
    [
      changed({ Giorno: '2020-01-01' }),
      "La fascia oraria scelta non è più disponibile: scegline un'altra.",
      'IDFasciaOraria',
    ],
    [changed({ Giorno: '' }), 'È necessario inserire tutti i dati del dettaglio consegna'],
    [changed({ PV: 'Borgochiaro' }), 'Testo troppo lungo: al massimo 2 caratteri.'],
    [changed({ Civico: '' }), "Campi mancanti per l'indirizzo<br>È necessario inserirlo nuovamente"],
    [changed({ Regalo: true }), 'È necessario inserire il nome e cognome del destinatario del regalo'],
    [changed({ Fattura: true }), 'Completare tutti i dati di fatturazione'],
    [changed({ IDNegozioTipoConsegna: generateUID36() }), kind, 'IDNegozioTipoConsegna'],
    [
      changed({ IDMetodoPagamento: generateUID36() }),
      'Il metodo di pagamento scelto non è più disponibile: scegline un altro.',
      'IDMetodoPagamento',
    ],
  ]
  for (const [change, Testo, scelta] of cases)
    expect(await Ordine.inviaOrdine(phone, { ...fine, ...change })).toEqual({
      EsitoBool: false,
      Testo,
      scelta,
    })
  // Here the request stays valid and the shop changes after the checkout: first its kinds of
  // delivery are switched off, then the shop itself.
  for (const [table, Testo, scelta] of [
    ['"NegozioTipoConsegna" set "Attivo" = $2 where "IDNegozio" = $1', kind, 'IDNegozioTipoConsegna'],
    ['"Negozio" set "Attivo" = $2 where "Codice" = $1', 'Questo negozio è chiuso attualmente.'],
  ] as const) {
    await rows(`update ${table}`, [products[0]!.IDNegozio, false])
    expect(await Ordine.inviaOrdine(phone, fine)).toEqual({ EsitoBool: false, Testo, scelta })
    // Switches it on again, for the next case and for the later tests, which use the same shop.
    await rows(`update ${table}`, [products[0]!.IDNegozio, true])
  }
  expect(await countOrders()).toEqual([])
  // The unchanged request still matches the cart, so the refusals have taken nothing out of it.
  expect((await Ordine.inviaOrdine(phone, fine)).EsitoBool).toBe(true)
})

test('an order may be for next year, but not for a day on which its shop will be closed', async () => {
  await addLine(phone, products[0]!.Codice, { Quantita: 5 })
  const sent = await checkout()
  // 52 weeks are 364 days, so the new day has the same weekday as the one chosen at the checkout.
  // A calendar year would move it to another.
  const Giorno = inTown(sent.scelte.Giorno).add(52, 'weeks').format('YYYY-MM-DD')
  const later = { ...sent, scelte: { ...sent.scelte, Giorno } }
  const closure = generateUID36()
  // The third value is used for both ends, so the closure lasts a single day.
  await cloud.sql.query(
    `insert into "ChiusuraNegozio" ("Codice", "IDNegozio", "DataDal", "DataAl", "Attivo") values ($1, $2, $3, $3, true)`,
    [closure, products[0]!.IDNegozio, Giorno],
  )
  // The message gives day and month in Italian, such as `24 dicembre`, and names the same day
  // twice because the closure begins and ends on it.
  const day = inTown(Giorno).locale('it').format('D MMMM')
  const Testo = `Questo negozio è chiuso dal ${day} al ${day}: scegli un'altra data.`
  expect(await Ordine.inviaOrdine(phone, later)).toEqual({ EsitoBool: false, Testo })
  // With the closure gone the same request is accepted, so neither the distance of a year nor
  // anything else in it was the reason for the refusal.
  await cloud.sql.query('delete from "ChiusuraNegozio" where "Codice" = $1', [closure])
  expect((await Ordine.inviaOrdine(phone, later)).EsitoBool).toBe(true)
})

test('a coupon that serves once serves one order', async () => {
  // Takes some coupon that has a text in `CouponLingua`, and sets each condition that could get in
  // the way: shop, period, minimum and customer.
  const [coupon] = await rows<{ CodeCoupon: string }>(
    `update "Coupon" set "IDNegozio" = $1, "TipoUtilizzo" = 1, "Usato" = false, "SpesaMinima" = 0, "IDUtente" = null,
            "ValiditaDal" = now() - interval '1 day', "ValiditaAl" = now() + interval '1 day'
      where "Codice" = (select "IDCoupon" from "CouponLingua" limit 1) returning "CodeCoupon"`,
    [products[0]!.IDNegozio],
  )
  const answers: unknown[] = []
  // Both rounds order the same and give the same code. Each adds two answers, the total and
  // whether the order was accepted.
  for (const _ of [1, 2]) {
    await addLine(phone, products[0]!.Codice, { Quantita: 5 })
    const sent = await checkout({ CodCoupon: coupon!.CodeCoupon })
    answers.push(sent.Totale, (await Ordine.inviaOrdine(phone, sent)).EsitoBool)
  }
  const [reduced, , full] = answers as number[]
  // The totals are compared with themselves here, so this line checks the two outcomes: the second
  // order is accepted as well, only without the discount. The next line compares the totals.
  expect(answers).toEqual([reduced, true, full, true])
  expect(reduced).toBeLessThan(full!)
})

test('whoever asks for a reservation pays for no delivery, whatever the checkout still holds', async () => {
  const [{ Codice, Prezzo }] = products as [Product]
  // This type makes the order a reservation, which shows below in its state `P`.
  await cloud.sql.query(`update "Prodotto" set "Tipo" = 'P' where "Codice" = $1`, [Codice])
  await addLine(phone, Codice, { Quantita: 2 })
  // A coupon, a prize that doesn't exist and the delivery choices are sent along on purpose. None
  // of them may cause a refusal or change the total.
  const sent = await checkout({ CodCoupon: 'VENERDI', IDPremio: generateUID36(), NotaOrdine: 'Alle 20' })
  expect(sent.Totale).toBe(Prezzo * 2)
  // The day still counts: one that has passed is refused, although the order will not keep a time
  // band.
  const past = { ...sent, scelte: { ...sent.scelte, Giorno: '2026-01-31' } }
  expect((await Ordine.inviaOrdine(phone, past)).Testo).toContain('non è più disponibile')
  expect((await Ordine.inviaOrdine(phone, sent)).Testo).toBe('')
  // The product is shared by all tests and isn't reset before each one, so it must stop being one
  // for reservations here.
  await cloud.sql.query(`update "Prodotto" set "Tipo" = null where "Codice" = $1`, [Codice])
  // `coalesce` gives the first value that isn't null, so `chosen` is null only if all five columns
  // are empty.
  expect(
    await rows(`select "StatoAttuale" state, "CostoConsegna"::float fee, "Totale"::float total, "Nota" note,
                       coalesce("IDNegozioTipoConsegna", "IDCoupon", "IDPremio", "IDFasciaOraria", "IDMetdotoPagamento") chosen
                  from "Ordine"`),
  ).toEqual([{ state: 'P', fee: 0, total: Prezzo * 2, note: 'Alle 20', chosen: null }])
})

test('nobody else gets at a cart or an order', async () => {
  await addLine(phone, products[0]!.Codice, { Quantita: 5 })
  const sent = await checkout()
  // Has a fresh guest key in the same town, so it differs from the customer only in who it is.
  const { phone: guest } = await cloud.connect({ launcher: TOWN_LAUNCHER, guest: generateUID36() })
  expect((await Carrello.loadCollection(guest, {})).length).toBe(0)
  // A foreign cart raises an error. It isn't answered with `EsitoBool: false`, as a customer's own
  // mistakes are.
  await expect(Ordine.inviaOrdine(guest, sent)).rejects.toThrow()
  // The owner sends the very same request, so that there is an order which the guest can try to
  // open.
  await Ordine.inviaOrdine(phone, sent)
  await expect(Ordine.apri(guest, sent.Codice)).rejects.toThrow()
  await expect(Ordine.loadCollection(guest, {})).rejects.toThrow()
  expect(await Ordine.apri(phone, sent.Codice)).toMatchObject({ DescTipoConsegna: 'Consegna a Domicilio' })
})

test('a shop reads its own names of what somebody has ordered in another language', async () => {
  // Finds the active product with the most groups of options, as the join gives one row for each
  // group. The key decides between equals, so every run takes the same product.
  const [pizza] = await rows<{ IDProdotto: string; IDNegozio: string }>(
    `select p."Codice" "IDProdotto", p."IDNegozio" from "Prodotto" p join "CategoriaOpzione" g on g."IDProdotto" = p."Codice"
       join "Negozio" n on n."Codice" = p."IDNegozio"
      where p."Attivo" and p."Tipo" = 'V' and n."IDApp" = 'vyk001' group by 1, 2 order by count(*) desc, 1 limit 1`,
  )
  const { IDProdotto, IDNegozio } = pizza!
  // One option from each group. The smallest key makes the choice the same in every run.
  const options = await rows<{ IDOpzione: string }>(
    `select min(o."Codice"::text) "IDOpzione" from "Opzione" o join "CategoriaOpzione" g on g."Codice" = o."IDCategoriaOpzione"
      where g."IDProdotto" = $1 group by g."Codice"`,
    [IDProdotto],
  )
  const Scelte = options.map((option) => ({ ...option, Quantita: 1 }))
  // The options are sorted because only their names matter here, and not the order in which a
  // reader gets them.
  const textsOf = (line: { getColumn(name: string): unknown }): unknown[] => [
    line.getColumn('NomeProdotto'),
    String(line.getColumn('DescOpzioni')).split('<br>').toSorted(),
  ]
  const add = async (): Promise<unknown[]> =>
    textsOf(await addLine(phone, IDProdotto, { Quantita: 5, Scelte }))
  const italian = await add()
  // Removes the Italian line, so that the order consists of the one added in English.
  await cloud.sql.query('truncate "Carrello"')
  await Utente.usaLingua(phone, 'ENG')
  const english = await add()
  // If the catalogue had no English names, the comparisons below would pass without showing
  // anything.
  expect(italian).not.toEqual(english)

  // `checkout` isn't used, as it chooses for the shop of the simple products, and this one may
  // belong to another.
  const sent = await request(phone, await choose(cloud.sql, IDNegozio))
  expect(await Ordine.inviaOrdine(phone, sent)).toMatchObject({ EsitoBool: true })
  await rows('update "Esercente" set "IDNegozio" = $1', [IDNegozio])
  const { phone: merchant } = await signIn(cloud, 'gino')
  const read = async (reader: Session): Promise<unknown> =>
    textsOf([...(await Ordine.apri(reader, sent.Codice))!.getColl('collDettaglio')][0]!)
  // Both read the same stored line: the merchant gets the names of the catalogue in Italian, the
  // customer those that he saw when he ordered.
  expect([await read(merchant), await read(phone)]).toEqual([italian, english])
  const receipt = await OrdineNegozio.getTestoScontrinoNew(merchant, sent.Codice, IDNegozio)
  // The printer has room for so many letters.
  expect(receipt).toContain(`5x ${String(italian[0]).slice(0, 12)}`)
  const mail = await Ordine.getHtmlOrdine(merchant, sent.Codice, IDNegozio)
  for (const text of italian.flat()) expect(mail).toContain(text)
  const answer = await Ordine.getHtmlEsitoPrenotazione(merchant, sent.Codice, IDNegozio)
  expect(answer).toContain('Prezzo')
  // All options of a group have the same English name. So nobody can tell which one he has chosen.
  await rows(
    `update "OpzioneLingua" t set "Nome" = chosen."Nome" from "OpzioneLingua" chosen, "Opzione" c, "Opzione" o
      where chosen."IDOpzione" = c."Codice" and c."IDCategoriaOpzione" = o."IDCategoriaOpzione" and o."Codice" = t."IDOpzione"
        and chosen."IDLingua" = 'ENG' and t."IDLingua" = 'ENG' and c."Codice" = any($1)`,
    [options.map(({ IDOpzione }) => IDOpzione)],
  )
  // The name of the product can still be translated back. The options stay in English, because an
  // ambiguous name is shown as it was ordered and not replaced by a guess.
  expect(await read(merchant)).toEqual([italian[0], english[1]])
})

test('a merchant reads and changes the orders of his own shop alone', async () => {
  await addLine(phone, products[0]!.Codice, { Quantita: 5 })
  const { Codice } = await Ordine.inviaOrdine(phone, await checkout())
  const parts = (): Promise<{ Codice: string; Stato: string }[]> =>
    rows('select "Codice", "Stato" from "OrdineNegozio" where "IDOrdine" = $1', [Codice])
  const [part] = await parts()
  // Tries everything that a merchant can do with the order. The entries are awaited one after the
  // other, so the state in the fourth is read after the attempt to change it in the third. Errors
  // count as false.
  const reached = async (): Promise<unknown> => {
    const { phone: merchant } = await signIn(cloud, 'gino')
    return [
      (await Ordine.apri(merchant, Codice!)) !== null,
      (await Ordine.getOrdiniWhere(merchant, null, '', 10, 0, false)).length,
      await OrdineNegozio.cambiaStato(merchant, part!.Codice, vlStatoOrdine.InLavorazione, '').then(
        () => true,
        () => false,
      ),
      (await parts())[0]!.Stato,
      await OrdineNegozio.getTestoScontrinoNew(merchant, Codice!, products[0]!.IDNegozio).then(
        () => true,
        () => false,
      ),
    ]
  }
  // `<>` gives the merchants some other shop, and `=` the one that has the order.
  const moveTo = (condition: string): Promise<unknown> =>
    rows(
      `update "Esercente" set "IDNegozio" = (select "Codice" from "Negozio" where "Codice" ${condition} $1 limit 1)`,
      [products[0]!.IDNegozio],
    )
  await moveTo('<>')
  // A foreign shop can't open, list, change or print the order, and the state is still the first
  // one.
  expect(await reached()).toEqual([false, 0, false, vlStatoOrdine.Nuovo, false])
  await moveTo('=')
  expect(await reached()).toEqual([true, 1, true, vlStatoOrdine.InLavorazione, true])

  const { phone: merchant } = await signIn(cloud, 'gino')
  const { Nuovo, InLavorazione, Spedito } = vlStatoOrdine
  // `visto` is the state that the device was showing. The part is in progress at first. The first
  // call sends it off, the second repeats that and is accepted because nothing is left to change,
  // and the third is refused since it starts from an outdated state.
  const change = (stato: string, visto: string): Promise<boolean> =>
    OrdineNegozio.cambiaStato(merchant, part!.Codice, stato, '', visto)
  // The last one comes from a device that still shows the order as new.
  expect([
    await change(Spedito, InLavorazione),
    await change(Spedito, InLavorazione),
    await change(InLavorazione, Nuovo),
  ]).toEqual([true, true, false])
  expect((await parts())[0]!.Stato).toBe(Spedito)

  // Another shop's part of the same order.
  const planted = `jsonb_build_object('Codice', gen_random_uuid(), 'IDNegozio', gen_random_uuid())`
  for (const table of ['OrdineNegozio', 'OrdineDettaglio'])
    await rows(
      `insert into "${table}" select (jsonb_populate_record(t, ${planted})).* from "${table}" t where "IDOrdine" = $1`,
      [Codice],
    )
  // Counts the parts and lines that a reader gets. The merchant must see only his own, the
  // customer also the planted ones.
  const seenBy = async (reader: Session): Promise<unknown> => {
    const ordine = await Ordine.apri(reader, Codice!)
    return [ordine?.getColl('collOrdNegozio').length, ordine?.getColl('collDettaglio').length]
  }
  expect([await seenBy(merchant), await seenBy(phone)]).toEqual([
    [1, 1],
    [2, 2],
  ])

  // When one of them is deleted, the other one still has the order in his list.
  const listedFor = async (reader: Session): Promise<number> =>
    (await Ordine.getOrdiniWhere(reader, null, '', 10, 0, false)).length
  // A random key has no row in the table of users, just as after the customer has been deleted.
  // The list has to keep the order nevertheless.
  await rows('update "Ordine" set "IDUtente" = gen_random_uuid()')
  expect(await listedFor(merchant)).toBe(1)
  await rows('update "Ordine" set "IDUtente" = $1', [phone.utente!.Codice])
  await rows('update "OrdineNegozio" set "IDNegozio" = gen_random_uuid()')
  // Now neither part has an existing shop, and the customer still gets the order once, although it
  // has two parts.
  expect(await listedFor(phone)).toBe(1)
})

test('a shop gets its open orders in the order in which it has to deal with them', async () => {
  await cloud.sql.query(`update "Esercente" set "IDNegozio" = $1`, [products[0]!.IDNegozio])
  const { rows: bands } = await cloud.sql.query<{ Codice: string }>(
    'select "Codice" from "FasciaOraria" order by "Dalle", "Codice"',
  )
  // The bands are sorted by their start, so the first and the last differ in the hour as far as
  // the installed data allow.
  const [early, late] = [bands[0]!.Codice, bands.at(-1)!.Codice]
  // Stored in a mixed order, so that the list can't be right by chance. The names go into the
  // notes, by which the result is read.
  const stored = [
    { name: 'tomorrow, early', day: '2026-12-25', band: early, state: 'N' },
    { name: 'today, late', day: '2026-12-24', band: late, state: 'N' },
    { name: 'today, early, first', day: '2026-12-24', band: early, state: 'L' },
    { name: 'served', day: '2026-12-24', band: early, state: 'S' },
    { name: 'today, early, second', day: '2026-12-24', band: early, state: 'N' },
    // The day of a reservation is the one that the checkout offered.
    { name: 'table, first', day: '2026-12-27', band: null, state: 'P' },
    { name: 'table, second', day: '2026-12-24', band: null, state: 'P' },
  ]
  // Placed one after the other, so their numbers ascend. That decides between the two orders that
  // have the same day and band.
  for (const { name, day, band, state } of stored) {
    await addLine(phone, products[0]!.Codice, { Quantita: 5 })
    const { Codice } = await Ordine.inviaOrdine(phone, await checkout())
    // Midnight with the offset of the town's winter time, so the stored moment falls on the
    // intended day there.
    await cloud.sql.query(
      `update "Ordine" set "Nota" = $2, "DataConsegna" = $3, "IDFasciaOraria" = $4, "StatoAttuale" = $5 where "Codice" = $1`,
      [Codice, name, `${day}T00:00+01`, band, state],
    )
    // The state is needed in both tables: the order's own tells whether it is open, and that of
    // the part whether its day counts.
    await cloud.sql.query('update "OrdineNegozio" set "Stato" = $2 where "IDOrdine" = $1', [Codice, state])
  }
  const { phone: merchant } = await signIn(cloud, 'gino')
  const first = async (count: number) =>
    Array.from(await Ordine.getOrdiniAperti(merchant, count), ({ Nota }) => Nota)
  // The reservations come first by number, although the first has the later day, because their day
  // is left out of the sorting. New orders and those in progress are mixed, and the served one is
  // missing.
  const all = [
    'table, first',
    'table, second',
    'today, early, first',
    'today, early, second',
    'today, late',
    'tomorrow, early',
  ]
  expect(await first(100)).toEqual(all)
  // The limit must apply after the sorting, so three rows are the three most urgent ones.
  expect(await first(3)).toEqual(all.slice(0, 3))
})

test('a shop sorts its orders as it likes, and reads the mails about them', async () => {
  await addLine(phone, products[0]!.Codice, { Quantita: 5 })
  await Ordine.inviaOrdine(phone, await checkout())
  const { phone: merchant } = await signIn(cloud, 'gino')
  const totals = async (sort: string) =>
    Array.from(await Ordine.getOrdiniWherePrepare(merchant, sort), ({ Totale }) => Totale ?? 0)
  const dearest = await totals('Totale DESC, Numero')
  expect(dearest).toEqual(dearest.toSorted((a, b) => b - a))
  // The first word is `Totale;` with its semicolon, which is no known column. The list then comes
  // unsorted but complete, and the text never runs as a statement.
  expect(await totals('Totale; drop table "Ordine"')).toHaveLength(dearest.length)
  const [ordine] = await Ordine.getOrdiniWherePrepare(merchant, '')
  const shop = products[0]!.IDNegozio
  const body = await Ordine.getHtmlOrdine(merchant, ordine!.Codice!, shop)
  expect(body).toContain('%%benvenuto%%')
  expect(body).toContain(ordine!.Numero)
  // The key of a product stands in for a shop that has no part in the order.
  await expect(Ordine.getHtmlOrdine(merchant, ordine!.Codice!, products[0]!.Codice)).rejects.toThrow(
    'no such order',
  )
  // Puts one date two months back and reads the mail again. The changes add up: at the second call
  // the date of the order is still old.
  const readLater = async (column: string): Promise<string> => {
    await cloud.sql.query(`update "Ordine" set "${column}" = now() - interval '2 months'`)
    return Ordine.getHtmlOrdine(merchant, ordine!.Codice!, shop)
  }
  // Only the order is old here and the delivery is still to come, so the shop needs the customer's
  // address.
  expect(await readLater('DataOrdine')).toContain('ada@borgochiaro.test')
  // After the delivery the customer may have moved, and the shop has no business with him any more.
  const later = await readLater('DataConsegna')
  expect(later).toContain(ordine!.Numero)
  expect(later).not.toMatch(/ada@borgochiaro|Via Mazzini/)
})

test('open phones of the shop and the customer hear at once of new orders and states, and nobody else does', async () => {
  const moveTo = (condition: string): Promise<unknown> =>
    rows(
      `update "Esercente" set "IDNegozio" = (select "Codice" from "Negozio" where "Codice" ${condition} $1 limit 1)`,
      [products[0]!.IDNegozio],
    )
  await moveTo('<>')
  // This session is opened while gino has another shop, and it keeps that shop when he is moved.
  // The same account thus serves as both the stranger and the right shop.
  const stranger = await signIn(cloud, 'gino')
  await moveTo('=')
  const links = { stranger, shop: await signIn(cloud, 'gino'), customer: await signIn(cloud) }
  const heard: string[] = []
  // Every message is noted with the name of its receiver, so one that reaches the wrong phone
  // makes the exact comparisons below fail.
  for (const [name, { phone: each }] of Object.entries(links))
    each.sync!.onMessage = ({ ordine }) => void heard.push(`${name} ${String(ordine)}`)
  // `addLine` and `checkout` now work with the phone that is listening.
  phone = links.customer.phone
  await addLine(phone, products[0]!.Codice, { Quantita: 5 })
  const sent = await checkout()
  const { Codice } = await Ordine.inviaOrdine(phone, sent)
  // Messages arrive after the answer, so the test has to wait for them. The customer isn't told of
  // an order that he has just placed himself.
  await expect.poll(() => heard, { timeout: PATIENCE }).toEqual([`shop ${Codice}`])
  // The outcome is empty until the mail has left, too.
  const isTold = async (): Promise<boolean> =>
    (await rows(`select from "OrdineNegozio" where coalesce("EsitoMail", '') = ''`)).length === 0
  // The mail must have left before the order is sent again, since an empty outcome would make the
  // shop be told once more.
  await expect.poll(isTold, { timeout: PATIENCE }).toBe(true)
  await Ordine.inviaOrdine(phone, sent)
  // The repeated request has told nobody. `splice` also empties the list, so the next step starts
  // from nothing.
  expect(heard.splice(0)).toHaveLength(1)
  // As if the process had been lost that has stored it. The phone asks another one for the answer.
  await rows('update "OrdineNegozio" set "EsitoMail" = null')
  // The missing outcome shows that the work after the order wasn't finished, so this request takes
  // it up again and the shop hears a second time.
  await Ordine.inviaOrdine(phone, sent)
  await expect.poll(() => heard, { timeout: PATIENCE }).toEqual([`shop ${Codice}`])
  await expect.poll(isTold, { timeout: PATIENCE }).toBe(true)
  const [part] = await rows<{ Codice: string }>('select "Codice" from "OrdineNegozio"')
  await OrdineNegozio.cambiaStato(links.shop.phone, part!.Codice, vlStatoOrdine.InLavorazione, '')
  // One of the two messages to the shop is left from the step before. The change of state adds one
  // for each side, in no fixed order, hence the sorting.
  await expect
    .poll(() => heard.toSorted(), { timeout: PATIENCE })
    .toEqual([`customer ${Codice}`, `shop ${Codice}`, `shop ${Codice}`])
})

test('an order that was loaded with its parts can be deleted', async () => {
  await addLine(phone, products[0]!.Codice, { Quantita: 5 })
  const { Codice } = await Ordine.inviaOrdine(phone, await checkout())
  // A session of the cloud itself and not of a phone, which is how a back office works on orders
  // here.
  const session = (await cloud.connect({ launcher: TOWN_LAUNCHER })).cloudSession()
  const ordine = (await Ordine.loadByKey(session, { Codice }, { childLevel: 1 }))!
  expect(ordine.collOrdNegozio.length).toBe(1)
  // This only marks the order. The rows are deleted by `save`, and the lines must go with it
  // although no step here names them.
  ordine.deleted = true
  expect([await ordine.save(), ordine.getDocErrors()]).toEqual([true, ''])
  expect(await rows('select from "OrdineDettaglio"')).toEqual([])
})

test('an order that a back office saves gets the next number of its town', async () => {
  await addLine(phone, products[0]!.Codice, { Quantita: 5 })
  const { Codice } = await Ordine.inviaOrdine(phone, await checkout())
  const session = (await cloud.connect({ launcher: TOWN_LAUNCHER })).cloudSession()
  // Two levels bring the parts and the lines below them, so that the duplicate gets its own copies
  // of both.
  const placed = (await Ordine.loadByKey(session, { Codice }, { childLevel: 2 }))!
  const { IDApp, IDUtente, Importo, ImportoCoupon, CostoConsegna, Totale, Regalo } = placed
  // Has the columns of an order but neither parts nor lines, and no number either.
  const typed = new Ordine(session, {
    IDApp,
    IDUtente,
    Importo,
    ImportoCoupon,
    CostoConsegna,
    Totale,
    Regalo,
  })
  typed.inserted = true
  const orders = [typed, placed.duplicate()]
  // Saved one after the other, so that the numbers follow the order of the list.
  for (const ordine of orders) expect([await ordine.save(), ordine.getDocErrors()]).toEqual([true, ''])
  expect(orders.map(({ Numero }) => Numero!.slice(2))).toEqual(['000002', '000003'])
  // The lines belong to their order and to the part of its shop.
  const lines = `select count(*)::int lines from "OrdineDettaglio" d join "OrdineNegozio" p on p."Codice" = d."IDOrdineNegozio"
    where p."IDOrdine" = d."IDOrdine" group by d."IDOrdine"`
  // A copied line that still led to the part of the original order would fail the condition and be
  // missing. The typed order has no lines, so two groups remain.
  expect(await rows(lines)).toEqual([{ lines: 1 }, { lines: 1 }])
  // Counts without the join, so a line that belongs to no matching part would show up here.
  expect(await rows('select from "OrdineDettaglio"')).toHaveLength(2)
})

test('a receipt has the columns and commands of the printer, and none that somebody has typed', async () => {
  await addLine(phone, products[0]!.Codice, { Quantita: 5 })
  const { Codice } = await Ordine.inviaOrdine(phone, await checkout())
  // The name is too long for its column, and the options end with ESC and a letter, which a
  // printer would take for a command.
  await cloud.sql.query(
    `update "OrdineDettaglio" set "NomeProdotto" = 'Pizza con un nome molto lungo', "Prezzo" = 3,
            "DescOpzioni" = 'Doppia pasta<br>Noci € 1.50' || chr(27) || 'i'`,
  )
  // Fits the line, 5 × 3 = 15, and adds 2 for the delivery. Fixed values keep the expected text
  // independent of the catalogue.
  await cloud.sql.query(`update "OrdineNegozio" set "Importo" = 15, "CostoConsegna" = 2, "Totale" = 17`)
  // 23:00 in UTC is midnight in the town, so the delivery must be printed as the 24th, while the
  // order stays on the 23rd.
  await cloud.sql.query(
    `update "Ordine" set "Numero" = '26000007', "DataOrdine" = '2026-12-23T12:00Z', "DataConsegna" = '2026-12-23T23:00Z',
            "CognomeDestinatario" = 'Bianchi', "NomeDestinatario" = 'Lucia', "IndirizzoDest" = 'Via Verdi 7',
            "CittaDest" = 'Borgochiaro', "PVDestinatario" = 'BC', "CapDest" = '00010', "NotaAltriProdotti" = 'Pane'`,
  )
  await cloud.sql.query(`update "Esercente" set "IDNegozio" = $1`, [products[0]!.IDNegozio])
  const { phone: merchant } = await signIn(cloud, 'gino')
  const text = await OrdineNegozio.getTestoScontrinoNew(merchant, Codice!, products[0]!.IDNegozio)
  // What follows ESC in each command, with a readable mark for it. `\b` is the character 8, and
  // the digit `8` is the character `\x38`. A command that isn't listed would stay in the text and
  // make the comparison fail.
  const names = { a0: '<L>', a1: '<C>', a2: '<R>', '!\0': '<N>', '!\b': '<B>', '!\x18': '<2>', '!8': '<4>' }
  const readable = Object.entries(names).reduce(
    (before, [command, name]) => before.replaceAll(`\x1b${command}`, name),
    text,
  )
  // `5x ` and 17 letters of the name fill the 20 columns exactly. In `Noci  1.50 i` the euro sign
  // is gone, which leaves two spaces, and ESC has become a space. There is no coupon line, as the
  // order has none, and the four empty entries are the paper fed at the end.
  expect(readable.split('\n')).toEqual([
    '<C><B><N><B><N><B>------------------------------',
    '<C><B>DOCUMENTO COMMERCIALE',
    expect.stringMatching(/^[A-Z ]+$/),
    '<N><B><2>#26000007',
    '<N><B><C><B>Data Emissione: 23/12/2026',
    '<N><B><C>------------------------------',
    '<N><B><L><B>DESCRIZIONE             TOTALE',
    '<N><B><L>5x Pizza con un nome     15.00',
    '<L>Doppia pasta',
    'Noci  1.50 i',
    '<C>------------------------------',
    'Totale prodotti          15.00',
    'Costo consegna            2.00',
    '<C>------------------------------',
    '<C>------------------------------',
    '<N><B><R><4>TOTALE: 17.00',
    '<N><B><C>------------------------------',
    '<L>Cliente: Bianchi Lucia',
    'Indirizzo: Via Verdi 7, Borgochiaro (BC) 00010',
    'Data: 24/12/26',
    expect.stringMatching(/^<2>Orario: .+ \[\d\d:\d\d-\d\d:\d\d\]<N><B>$/),
    expect.stringMatching(/^Pagamento: \w/),
    'Consegna: Consegna a Domicilio',
    'Altri prodotti: Pane',
    '<C>------------------------------',
    '<C>Transazione elaborata da',
    expect.stringMatching(/^<B>\w/),
    '<N><B>',
    '',
    '',
    '',
    '',
  ])
})
