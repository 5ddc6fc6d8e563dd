// What a back office does with the town's data, in a session of the cloud.

import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openAppCloud } from '../../../test/support/appCloud'
import type { AppCloud } from '../../../test/support/appCloud'
import { installTown } from '../../../test/support/borgochiaro'
import { TOWN_LAUNCHER as launcher } from '../../../test/support/customers'
import { TENANT } from '../../served/town/tenant'
import type { Session } from '../../../runtime'
import { VCategoriaProdotto } from '../catalogue/categoriaProdotto'
import { Prodotto, ProdottoLingua } from '../catalogue/prodotto'
import { duplicaProdotto, getProdLingua } from '../catalogue/prodotto.cloud'
import { News } from '../promotions/news'
import { Offerta } from '../promotions/offerta'
import { getNewsLingua } from '../promotions/publications.cloud'
import { salva, elimina } from './saveView.cloud'
import { Cliente } from '../accounts/cliente'
import { Esercente } from '../accounts/esercente'
import { CategoriaNegozio, VCategoriaNegozio } from '../shops/categoriaNegozio'
import { Negozio } from '../shops/negozio'
import { OrarioConsegnaNegozio } from '../shops/orarioConsegnaNegozio'
import {
  addEsercente,
  bandsToChoose,
  checkRequiredFieldsNegozio,
  checkTipoConsegna,
  creaTipoConsegna,
  setJsonTags,
  setScaglioneMinimo,
} from './negozioAdmin.cloud'
import { Appl } from '../tenants/appl'
import { AppTesto } from '../tenants/appTesto'
import { addGestore, addLanguage } from '../tenants/applAdmin.cloud'
import {
  getCollCarrello,
  getCollCliente,
  getCollEsercente,
  getCollNews,
  getCollNotifiche,
} from './lists.cloud'

/**
 * One database serves all tests of this file, and what a test stores stays for the later ones. A
 * new test should therefore not count rows that others may have added.
 */
let cloud: AppCloud
let session: Session

beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
})
afterAll(() => cloud.close())
// Each test gets its own session, so no document that an earlier test has loaded or changed in
// memory carries over. The stored rows do.
beforeEach(async () => {
  session = (await cloud.connect({ launcher })).cloudSession()
})

async function rows(text: string, values: unknown[] = []): Promise<Record<string, unknown>[]> {
  return (await cloud.sql.query<Record<string, unknown>>(text, values)).rows
}

/**
 * Makes an empty file in the tenant's folder for this kind and gives its handle. The tests ask
 * that handle later whether the file is still there.
 */
async function file(kind: string, name: string): Promise<{ exists(): Promise<boolean> }> {
  const folder = `filesApp/${TENANT}/${kind}`
  await session.fs.directory(folder).create()
  const made = session.fs.file(`${folder}/${name}`)
  await made.create()
  await made.close()
  return made
}

test('a view is stored as master and text, both or none', async () => {
  const shop = (await Negozio.loadByKey(session, { Nome: 'Vesuvio' }))!
  // The left join also shows a master without a text, with Descrizione null. An empty list thus
  // proves that neither of the two was stored.
  const stored = () =>
    rows(
      `select c."Attivo", c."Posizione"::int, t."Descrizione" from "CategoriaProdotto" c
         left join "CategorieProdottoLingue" t on t."IDCategoriaProdotto" = c."Codice" where c."Posizione" = 77`,
    )
  const view = new VCategoriaProdotto(session, { IDNegozio: shop.Codice, IDLingua: 'ITA', Posizione: 77 })
  view.inserted = true
  // Descrizione is still missing here. The save has to fail as a whole and must not leave a
  // category without a text.
  expect([await salva(view), await stored()]).toEqual([false, []])
  view.Descrizione = 'Fritti'
  expect([await salva(view), view.getDocErrors(), await stored()]).toEqual([
    true,
    '',
    [{ Attivo: true, Posizione: 77, Descrizione: 'Fritti' }],
  ])
  const again = (await VCategoriaProdotto.loadByKey(session, view.Codice))!
  // The random IDNegozio is a trap: the save succeeds, but the category has to stay with its shop,
  // as the reload below shows.
  Object.assign(again, { Attivo: false, Descrizione: 'Fritti misti', IDNegozio: crypto.randomUUID() })
  expect([await salva(again), await stored()]).toEqual([
    true,
    [{ Attivo: false, Posizione: 77, Descrizione: 'Fritti misti' }],
  ])
  expect((await VCategoriaProdotto.loadByKey(session, view.Codice))!.IDNegozio).toBe(shop.Codice)
  expect([await elimina(again), await stored()]).toEqual([true, []])
})

// The 150 in PuntiImport must turn into one PuntoOrdine row of type 'SP' that belongs to the new
// login, which the same save has made.
test('a customer who comes from elsewhere brings his points along', async () => {
  const cliente = new Cliente(session, { IDApp: TENANT, Nome: 'Eva', Cognome: 'Conti', IDLingua: 'ITA' })
  Object.assign(cliente, {
    Username: 'eva',
    Email: 'eva@x.test',
    Pwd: 'Pomodoro1!',
    TipoLogin: 2,
    PuntiImport: 150,
  })
  cliente.inserted = true
  expect([await cliente.save(), cliente.getDocErrors()]).toEqual([true, ''])
  expect(
    await rows(
      `select "Tipo", "Punti"::int from "PuntoOrdine" p join "Utente" u on u."Codice" = p."IDUtente" where "Username" = 'eva'`,
    ),
  ).toEqual([{ Tipo: 'SP', Punti: 150 }])
})

test('a product is copied with texts, options and pictures', async () => {
  // Takes a product whose texts are filled and which has an option group, so that each part of the
  // copy has something to prove. The order by key makes the choice repeatable.
  const [product] = await rows(
    `select p."Codice", t."Nome" from "Prodotto" p join "ProdottoLingua" t on t."IDProdotto" = p."Codice"
      where t."IDLingua" = 'ITA' and "Tipo" = 'V' and "Sottotitolo" <> '' and "Descrizione" <> '' and "DescrizioneSintetica" <> ''
        and exists (select from "CategoriaOpzione" g where g."IDProdotto" = p."Codice") order by 1 limit 1`,
  )
  // Only a.jpg is made. The row also names gone.jpg, for which there is no file, to see what the
  // copy does with a lost picture.
  await file('Prodotto', 'a.jpg')
  await rows(
    `update "ProdottoLingua" set "Immagine1" = 'a.jpg', "Immagine2" = 'gone.jpg' where "IDProdotto" = $1`,
    [product!.Codice],
  )
  expect(await duplicaProdotto(session, String(product!.Codice))).toEqual({ EsitoBool: true, Testo: '' })
  // Counts the option texts through option and group, so a copy that lost a level in between would
  // show a smaller number than the original.
  const count = `(select count(*)::int from "OpzioneLingua" l join "Opzione" o on o."Codice" = l."IDOpzione"
                    join "CategoriaOpzione" g on g."Codice" = o."IDCategoriaOpzione" where g."IDProdotto" = p."Codice") options`
  const found = await rows(
    `select "Nome", "Attivo", "Immagine1", "Immagine2", ${count} from "Prodotto" p
       join "ProdottoLingua" t on t."IDProdotto" = p."Codice" where "IDLingua" = 'ITA' and "Nome" like $1 || '%' order by "Attivo" desc`,
    [product!.Nome],
  )
  // The pattern finds both names, as that of the copy begins with that of the original. True sorts
  // first in descending order, so the active original precedes the inactive copy.
  const [original, copy] = found
  // The copied picture gets a new name of 36 characters before .jpg, so the two products don't
  // share a file. The lost picture becomes null instead of a name that leads nowhere.
  expect(copy).toEqual({
    Nome: `${String(product!.Nome)}-COPY`,
    Attivo: false,
    Immagine1: expect.stringMatching(/^[\w-]{36}\.jpg$/) as string,
    Immagine2: null,
    options: original!.options,
  })
  expect(await session.fs.file(`filesApp/${TENANT}/Prodotto/${String(copy!.Immagine1)}`).exists()).toBe(true)
})

test('a text that goes leaves the files that the other languages still show', async () => {
  // Each language gets a picture of its own, such as ITA.jpg, while all of them share menu.pdf.
  // That sets files with one user against a file with several.
  const [text] = await rows(
    `update "ProdottoLingua" set "Immagine1" = "IDLingua" || '.jpg', "FilePdf" = 'menu.pdf'
      where "IDProdotto" = (select "Codice" from "Prodotto" limit 1) returning "IDProdotto"`,
  )
  const files = await Promise.all(['ENG.jpg', 'ITA.jpg', 'menu.pdf'].map((name) => file('Prodotto', name)))
  const left = (): Promise<boolean[]> => Promise.all(files.map((each) => each.exists()))
  const english = (await ProdottoLingua.loadByKey(session, { ...text, IDLingua: 'ENG' }))!
  english.deleted = true
  expect([await english.save(), english.getDocErrors()]).toEqual([true, ''])
  // Files may go after the save has answered, hence the polling. The English picture goes, but the
  // PDF stays because the Italian text still names it.
  await expect.poll(left).toEqual([false, true, true])
  // Empties a text in memory just before the product is deleted. A text that wouldn't pass as a
  // change must not stop the deletion.
  const product = (await Prodotto.loadByKey(session, { Codice: String(text!.IDProdotto) }))!
  ;(await getProdLingua(product)).Descrizione = ''
  product.deleted = true
  expect([await product.save(), product.getDocErrors()]).toEqual([true, ''])
  await expect.poll(left).toEqual([false, false, false])
})

test('a copy of last year’s offer keeps its picture when that one is deleted', async () => {
  const [offer] = await Offerta.loadCollection(session, {})
  const [text] = await offer!.collDelTesto.load()
  const picture = await file('Offerta', text!.Immagine!)
  const copy = offer!.duplicate()
  expect([await copy.save(), copy.getDocErrors()]).toEqual([true, ''])
  // The original goes first and the picture has to stay, as the copy still names it. When the copy
  // goes too, nobody names it and it has to disappear.
  for (const [each, isLeft] of [
    [offer!, true],
    [copy, false],
  ] as const) {
    each.deleted = true
    expect([await each.save(), each.getDocErrors()]).toEqual([true, ''])
    await expect.poll(() => picture.exists()).toBe(isLeft)
  }
})

test('a shop that is copied with all that it has gets each text and tier once, and the old one keeps its own', async () => {
  // With two child levels the shop brings its texts and delivery types, and below these their
  // tiers. The duplicate can copy just what has been loaded.
  const shop = (await Negozio.loadByKey(session, { Nome: 'Vesuvio' }, { childLevel: 2 }))!
  const copy = shop.duplicate()
  Object.assign(copy, { Nome: 'Copia', Email: 'copia@x.test' })
  // The join compares the delivery type and also the shop. A copied tier that still pointed to the
  // old shop's delivery type would drop out of the list.
  const stored = (Codice: string | null): Promise<unknown[]> =>
    rows(
      `select (select array_agg("IDLingua" order by "IDLingua") from "NegozioLingua" where "IDNegozio" = $1) texts,
              (select array_agg("Costo"::float order by "Costo") from "Scaglione" s join "NegozioTipoConsegna" t
                 on t."Codice" = s."IDNegozioTipoConsegna" and t."IDNegozio" = s."IDNegozio" where s."IDNegozio" = $1) tiers`,
      [Codice],
    )
  const before = await stored(shop.Codice)
  expect(before).toEqual([{ texts: ['ENG', 'ITA'], tiers: [0, 2] }])
  expect([await copy.save(), copy.getDocErrors()]).toEqual([true, ''])
  // Comparing both shops with the earlier state finds two mistakes: rows that were copied twice,
  // and rows that were moved from the old shop to the new one.
  expect([await stored(copy.Codice), await stored(shop.Codice)]).toEqual([before, before])
})

test('the picture with which people share the app stays until no language shows it', async () => {
  const texts = [...(await AppTesto.loadCollection(session, { IDApp: TENANT }))]
  const picture = await file('App', texts[0]!.ImgCondividi!)
  for (const [index, text] of texts.entries()) {
    text.deleted = true
    expect([await text.save(), text.getDocErrors()]).toEqual([true, ''])
    // With two texts the picture is there after the first deletion and gone after the second. Only
    // the last text that shows it may take it along.
    await expect.poll(() => picture.exists()).toBe(index < texts.length - 1)
  }
})

test('a shop begins switched off, is checked, gets its merchant, and takes its files along when it goes', async () => {
  const [category] = await rows('select "Codice" from "CategoriaNegozio" limit 1')
  const shop = new Negozio(session, {
    IDApp: TENANT,
    Nome: 'Nuovo',
    Email: ' GINO@x.test',
    CellulareSms: '1',
  })
  shop.inserted = true
  expect(await shop.save()).toBe(false)
  // One save reports the errors of several columns together. The comparison allows further errors,
  // so a new required field doesn't break this test.
  expect([...shop.columnsErrors]).toEqual(
    expect.arrayContaining([
      ['CellulareSms', 'Formato incorretto'],
      ['IDCategoria', 'Categoria'],
      ['Immagine2', 'Logo'],
    ]),
  )
  const pictures = [await file('Negozio', 'box.png'), await file('Negozio', 'menu.pdf')]
  Object.assign(shop, {
    CellulareSms: null,
    IDCategoria: category!.Codice,
    Immagine1: 'box.png',
    Immagine2: 'b',
  })
  // Adds the three delivery types that are counted below. Like the text and the tag, they are
  // stored by the save of the shop.
  creaTipoConsegna(shop)
  shop.collTesto.insert({ IDLingua: 'ITA', LinkPdf: 'menu.pdf' })
  shop.collTag.insert({ Tag: 'nuovo' })
  // Has to run after the tag was inserted, because it writes the tags of the collection into the
  // shop's own column as JSON.
  setJsonTags(shop)
  expect([await shop.save(), shop.getDocErrors()]).toEqual([true, ''])
  expect([shop.Attivo, shop.jsnTags, shop.collTipoConsegna.length]).toEqual([false, '["nuovo"]', 3])
  const [kind] = shop.collTipoConsegna
  kind!.Attivo = true
  expect([await checkTipoConsegna(shop), kind!.Attivo]).toEqual([true, true])
  const tiers = kind!.collScaglione
  // Two tiers cost 3.50 and 5. The lower one sets the text 'da € 3,50'.
  const [cheap] = [3.5, 5].map((Costo) => tiers.insert({ IDNegozio: shop.Codice, AEuro: 20, Costo }))
  await setScaglioneMinimo(kind!)
  expect(kind!.TxtCostoMinimo).toBe('da € 3,50')
  // The cheaper tier is only marked as deleted and still is in the collection. The calculation has
  // to pass over it, which leaves 5 and gives 'da € 5,00'.
  tiers.rows.find((tier) => tier?.Codice === cheap!.Codice)!.deleted = true
  await setScaglioneMinimo(kind!)
  expect(kind!.TxtCostoMinimo).toBe('da € 5,00')
  expect((await checkRequiredFieldsNegozio(shop)).Testo).toContain('Orari consegna<br>')
  // The merchant's address is taken from the shop. The first address leads to a message about
  // manual work, the next one gets a merchant, and the third call finds the login that the second
  // has just made.
  expect((await addEsercente(shop)).Testo).toContain('manualmente')
  shop.Email = 'nuovo@x.test'
  expect((await addEsercente(shop)).Testo).toBe('Esercente generato correttamente')
  expect((await addEsercente(shop)).Testo).toBe("Esiste già un utente con questa email per quest'app")

  const gone = (await Negozio.loadByKey(session, { Codice: shop.Codice }))!
  // The copy is made before the texts are loaded. It therefore names box.png, which is in the
  // shop's own row, but has no text that names menu.pdf.
  const copy = gone.duplicate()
  copy.Email = 'altro@x.test'
  expect([await copy.save(), copy.getDocErrors()]).toEqual([true, ''])
  // Its texts aren't complete, as those of an active shop have to be.
  gone.Attivo = true
  await gone.collTesto.load()
  gone.deleted = true
  expect([await gone.save(), gone.getDocErrors()]).toEqual([true, ''])
  const left = (): Promise<boolean[]> => Promise.all(pictures.map((picture) => picture.exists()))
  // The first value is box.png, which the copy still shows. The second is menu.pdf, which went
  // with the last text that named it.
  await expect.poll(left).toEqual([true, false])
  copy.deleted = true
  expect([await copy.save(), copy.getDocErrors()]).toEqual([true, ''])
  await expect.poll(left).toEqual([false, false])
})

test('the bands of a day are marked as somebody has just chosen them', async () => {
  const shop = (await Negozio.loadByKey(session, { Nome: 'Vesuvio' }))!
  const orari = await OrarioConsegnaNegozio.loadCollection(session, { IDNegozio: shop.Codice })
  const friday = [...orari].filter(({ Giorno }) => Giorno === 5)
  // Counts the bands of day 5 that are marked, given the delivery hours as they are in memory.
  const marked = async (): Promise<number> =>
    [...(await bandsToChoose(session, TENANT, 5, orari))].filter(({ Edit }) => Edit).length
  expect([friday.length > 0, await marked()]).toEqual([true, friday.length])
  friday[0]!.deleted = true
  // The deletion isn't saved. The mark has to follow the collection that is being edited, not the
  // rows in the database.
  expect(await marked()).toBe(friday.length - 1)
})

test('a new app gets the next code, its languages and a manager; a module that ends takes along what it switched on', async () => {
  const app = new Appl(session, {
    Email: ' Info@Nuova.test ',
    Nome: 'Nuova',
    IndirizzoGeo: 'Via Roma',
    Telefono: '1',
  })
  app.inserted = true
  expect(await app.save()).toBe(false)
  // Sorting the keys makes the result independent of the order in which the columns are checked.
  expect([...app.columnsErrors.keys()].toSorted()).toEqual(['IDLinguaDefault', 'Logo', 'Logo2', 'Raggio'])
  Object.assign(app, {
    IDLinguaDefault: 'ITA',
    Logo: 'a',
    Logo2: 'b',
    Raggio: 10,
    IDLauncher: 'nuova',
    TwlAttivo: true,
  })
  expect([await app.save(), app.getDocErrors()]).toEqual([true, ''])
  // The code expects that no earlier test has stored an app. The address comes back without its
  // spaces and in small letters.
  expect([app.Codice, app.Email, app.MdlSms, app.TwlAttivo]).toEqual([
    'vyk002',
    'info@nuova.test',
    true,
    true,
  ])
  // Adding a language that is already there also succeeds, but must not make a second row, as the
  // query below shows.
  expect([await addLanguage(app, 'ENG'), await addLanguage(app, 'ENG')]).toEqual([true, true])
  expect(await rows(`select "Attivo" from "AppLingua" where "IDApp" = 'vyk002'`)).toEqual([{ Attivo: true }])
  expect((await addGestore(app)).Testo).toBe('Gestore generato correttamente')

  const town = (await Appl.loadByKey(session, { Codice: TENANT }))!
  // Three products are switched to Whatsapp first. Without them the last check of this test would
  // pass even if ending the module did nothing.
  await rows(
    'update "Prodotto" set "Whatsapp" = true where "Codice" in (select "Codice" from "Prodotto" limit 3)',
  )
  Object.assign(town, { MdlSms: false, MdlWhatsapp: false })
  expect([await town.save(), town.getDocErrors()]).toEqual([true, ''])
  // Ending MdlSms switches TwlAttivo off with it, while TknAttivo stays on although MdlWhatsapp
  // has ended too.
  expect([town.TwlAttivo, town.TknAttivo]).toEqual([false, true])
  expect(await rows('select from "Prodotto" where "Whatsapp"')).toEqual([])
})

test('people and news of the app are listed page by page', async () => {
  // The search is written in capitals and still has to find 'ada', so it must not depend on case.
  expect([...(await getCollCliente(session, 10, 0, 'ADA'))].map(({ Username }) => Username)).toContain('ada')
  expect((await getCollCliente(session, 10, 0, 'nobody at all')).length).toBe(0)
  const merchant = [...(await getCollEsercente(session))][0]!
  expect(merchant.NomeNegozio).toBeTruthy()
  const shops = await Negozio.loadCollection(session, {})
  const next = [...shops].find(({ Nome }) => Nome !== merchant.NomeNegozio)!
  merchant.IDNegozio = next.Codice
  // Only the key of the shop is assigned, and nothing is saved. The derived name follows a little
  // later, so the test polls for it.
  await expect.poll(() => merchant.NomeNegozio).toBe(next.Nome)
  const news = await getCollNews(session)
  expect(news.length).toBeGreaterThan(1)
  // With one row on a page, the call has to give the second news of the full list, which also
  // shows that both calls sort alike.
  expect([...(await getCollNews(session, 1, 1))][0]!.Codice).toBe([...news][1]!.Codice)
  // There is no expectation about the rows. The test just fails if the query throws.
  await getCollNotifiche(session)
})

test('news are checked, and take their texts and pictures along when they go', async () => {
  // Start and end are the same moment, which isn't a valid period, and news of type 1 need a link.
  // This gives the two errors below.
  const news = new News(session, { IDApp: TENANT, DataInizio: new Date(9), DataFine: new Date(9), Tipo: 1 })
  news.inserted = true
  const text = await getNewsLingua(news)
  // Asking again must give the same object. A second new text would otherwise be stored beside the
  // first.
  expect(await getNewsLingua(news)).toBe(text)
  expect(await news.save()).toBe(false)
  expect([...news.columnsErrors]).toEqual([
    ['DataFine', 'Periodo non corretto'],
    ['Link', 'Specifica un url'],
  ])
  Object.assign(news, { DataFine: new Date(), Link: 'https://town.test' })
  const picture = await file('News', 'sagra.png')
  // The text is filled through the object from getNewsLingua and has no save of its own. The save
  // of the news has to store it.
  Object.assign(text, { Titolo: 'Sagra', Descrizione: 'Domenica', Immagine1: 'sagra.png' })
  expect([await news.save(), news.getDocErrors()]).toEqual([true, ''])
  // Loads the news afresh, without asking for their texts. The deletion has to find text and
  // picture by itself.
  const stored = (await News.loadByKey(session, { Codice: news.Codice }))!
  stored.deleted = true
  expect([await stored.save(), stored.getDocErrors()]).toEqual([true, ''])
  expect(await rows('select from "NewsLingua" where "IDNews" = $1', [news.Codice])).toEqual([])
  await expect.poll(() => picture.exists()).toBe(false)
})

test('a new text has the language of its writer, and documents lead to those that they name', async () => {
  const shop = (await Negozio.loadByKey(session, { Nome: 'Vesuvio' }))!
  expect((await shop.getRelated([CategoriaNegozio]))?.Codice).toBe(shop.IDCategoria)
  expect((await shop.getRelated([VCategoriaNegozio]))?.Titolo).toBe('Pizzerie')
  const [product] = await Prodotto.loadCollection(session, { IDNegozio: shop.Codice })
  // The classes form a path: from the product to its shop, and from there to the app. The result
  // is the last document on it.
  expect((await product!.getRelated([Negozio, Appl]))?.Codice).toBe(TENANT)
  const text = new ProdottoLingua(session, { IDProdotto: product!.Codice })
  text.inserted = true
  // The language is there as soon as the row is marked as inserted, before any save.
  expect(text.IDLingua).toBe('ITA')
})

test('stored carts tell their shop and whose they are, unless a guest has filled them', async () => {
  const { Codice, IDNegozio } = (await Prodotto.loadCollection(session, { Attivo: true })).rows[0]!
  const shop = (await Negozio.loadByKey(session, { Codice: IDNegozio }))!.Nome
  // The union gives two owners: the login of ada and a random key that no login has. The second
  // one is the guest.
  await rows(
    `insert into "Carrello" ("Codice", "IDUtente", "IDApp", "IDNegozio", "IDProdotto", "Quantita", "Prezzo", "Totale", "Sconto", "Assemblato", "Tipo")
       select gen_random_uuid(), code, $1, $2, $3, 1, 5, 5, 0, false, 2
         from (select "Codice" from "Utente" where "Username" = 'ada' union select gen_random_uuid()) u (code)`,
    [TENANT, IDNegozio, Codice],
  )
  const lines = Array.from(await getCollCarrello(session), (line) => [
    line.NomeNegozio,
    line.UsernameUte,
    line.CognomeNomeUte,
    Boolean(line.TelefonoUte),
  ])
  // Both carts have to be listed. A query that demands a login would drop the guest's line, whose
  // names are null here.
  expect(lines).toHaveLength(2)
  expect(lines).toContainEqual([shop, 'ada', expect.stringContaining('Ada'), true])
  expect(lines).toContainEqual([shop, null, null, false])
})

test('a merchant signs in with the names that his profile has by now, unless they are those of others', async () => {
  const gino = (await Esercente.loadCollection(session, {})).rows[0]!
  Object.assign(gino, { Username: 'Luigi', Email: 'Luigi@x.test' })
  expect([await gino.save(), gino.getDocErrors()]).toEqual([true, ''])
  const login = () => rows(`select "Username", "Email" from "Utente" where "IDCodice" = $1`, [gino.Codice])
  // The login follows the profile in the same save, and its names are stored in small letters:
  // 'Luigi' becomes 'luigi'.
  expect(await login()).toEqual([{ Username: 'luigi', Email: 'luigi@x.test' }])
  gino.Username = 'ada'
  // The name belongs to somebody else, so the save fails with an error at the column, and the
  // login keeps the names from before.
  expect([await gino.save(), [...gino.columnsErrors]]).toEqual([false, [['Username', 'Username già in uso']]])
  expect(await login()).toEqual([{ Username: 'luigi', Email: 'luigi@x.test' }])
})
