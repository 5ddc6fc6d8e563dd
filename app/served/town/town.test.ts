/*
 * Fills an empty database and a temporary folder with the town, then checks the outcome through
 * plain SQL and the file system instead of the app's own classes. The tables must be installed
 * before fillTown runs, because it first looks for a row in "App". A second call at the end shows
 * that a filled database is left alone.
 */
import { mkdtemp, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import pg from 'pg'
import { expect, onTestFinished, test } from 'vitest'
import { createTestDatabase } from '../../../test/support/postgres'
import { resMap } from '../../resMap'
import { vlPathFiles } from '../../valueLists/app'
import { comparePassword } from '../../data/accounts/password.cloud'
import { definition } from '../../tables/definition'
import { installDatabase } from '../../../tools/database/installDatabase'
import { fillTown } from './town'

/**
 * Shared by both calls of fillTown. The password and the cipher key return below, where the stored
 * password of ada is compared.
 */
const options = { passwords: { ada: 'Ada-1234', gino: 'Gino-123' }, cipherKey: 'key' }

test('a new database gets the whole town, with its pictures', async () => {
  const database = await createTestDatabase()
  const filesFolder = await mkdtemp(join(tmpdir(), 'town-'))
  const sql = new pg.Client(database.url)
  // Registered before the installation, so it also cleans up when a later step fails. The client
  // closes first, since Postgres doesn't drop a database with open connections unless forced.
  onTestFinished(async () => {
    await sql.end()
    await database.drop()
    await rm(filesFolder, { recursive: true })
  })
  await installDatabase(database.url, definition)
  await sql.connect()
  expect(await fillTown(database.url, { ...options, filesFolder })).toBe(true)
  const query = async (text: string): Promise<Record<string, string>[]> => (await sql.query(text)).rows

  const shops = await query(
    `select "Nome", (select count(*)::int from "Prodotto" p where p."IDNegozio" = n."Codice") products from "Negozio" n`,
  )
  expect(shops).toHaveLength(45)
  // Comparing with an empty list makes a failure print the shops whose number of products lies
  // outside 10 to 40.
  expect(shops.filter(({ products }) => Number(products) < 10 || Number(products) > 40)).toEqual([])

  const icons = await query('select "Filename" from "Icona"')
  expect(icons.filter(({ Filename }) => !resMap.has(Filename!))).toEqual([])
  // Joining a path to a null column gives null in SQL, so a picture that isn't there comes out as
  // null and the loop below skips it. The union also drops duplicates.
  const pictures = await query(`
    select '${vlPathFiles.Negozio}' || unnest(array["Immagine1", "Immagine2", "Immagine3"]) file from "Negozio"
    union select '${vlPathFiles.Prodotto}' || unnest(array["Immagine1", "FilePdf"]) from "ProdottoLingua"
    union select '${vlPathFiles.Premio}' || "Immagine" from "Premio"
    union select '${vlPathFiles.News}' || "Immagine1" from "NewsLingua"`)
  // Keeps the loop below from passing merely because the query found next to nothing.
  expect(pictures.length).toBeGreaterThan(200)
  for (const { file } of pictures)
    if (file) expect((await stat(join(filesFolder, 'filesApp/vyk001', file))).size).toBeGreaterThan(100)

  const [ada] = await query(`select "Pwd" from "Utente" where "Username" = 'ada'`)
  expect(await comparePassword('Ada-1234', ada!.Pwd, 'key')).toBe(true)

  // With one shop left, a second filling would show up at once as more than one. The tenant is
  // still there, and that alone makes fillTown give false.
  await sql.query(`delete from "Negozio" where "Nome" <> 'Da Gino'`)
  expect(await fillTown(database.url, options)).toBe(false)
  expect(await query('select from "Negozio"')).toHaveLength(1)
})
