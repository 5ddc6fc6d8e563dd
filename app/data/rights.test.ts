// What guests, customers and merchants get of the town's data when they ask for all of it, and what they can change of it,
// without the app that would keep them from trying. Classes and operations are those that the cloud has.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAppCloud } from '../../test/support/appCloud'
import type { AppCloud } from '../../test/support/appCloud'
import { installTown } from '../../test/support/borgochiaro'
import { TOWN_LAUNCHER as launcher } from '../../test/support/customers'
import { listen } from '../../test/support/phoneAndCloud'
import type { PhoneAndCloud } from '../../test/support/phoneAndCloud'
import { noteChanges, PLANTED, plantedIn, plantRows, takeChanges } from '../../test/support/plantedRows'
import { nextTurn } from '../../common/turns'
import { findDocumentClass } from '../../runtime/documents/documentClass'
import type { DocumentClass } from '../../runtime/documents/documentClass'
import type { DocumentProperty } from '../../runtime/documents/documentProperty'
import { documentsOf } from '../../runtime/documents/documents'
import { ALL_LEVELS } from '../../runtime/documents/levels'
import type { Recorder } from '../../runtime/trace/recorder'
import type { Command } from '../../runtime/channel/syncCmd'
import { documentLists } from '../../runtime/values/runtime'
import { secretColumns } from '../tables/secretColumns'
import { loginKeyOf } from '../session/identity.cloud'
import type { Claim } from '../session/visitor'
import { vlRuolo } from '../valueLists/app'
import { TENANT } from '../served/town/tenant'
import { Utente } from './accounts/utente'
import { Appl } from './tenants/appl'

/** Of which anybody may see the rows of others. */
const PUBLIC_TABLES = [
  'Agenzia',
  'App',
  'AppTesto',
  'Banner',
  'BannerLingua',
  'CategoriaNegozioLingua',
  'CategoriaOpzioniLingua',
  'CategorieProdottoLingue',
  'FasciaOrariaLingua',
  'Icona',
  'ModalitaPagamentoLingua',
  'Negozio',
  'NegozioLingua',
  'NegozioTipoConsegna',
  'News',
  'NewsLingua',
  // With the key that the message brings.
  'Notifica',
  'NotificaLingua',
  'Offerta',
  'OffertaLingua',
  'OpzioneLingua',
  'Premio',
  'PremioLingua',
  'Prodotto',
  'ProdottoLingua',
  'ZonaConsegna',
  'ZoneConsegnaApp',
]

/**
 * The changes that each visitor is expected to leave in the database after trying everything, as
 * `takeChanges` words them: the statement, the table and, for an update, its columns.
 */
const VISITORS = {
  guest: ['INSERT LogTable'],
  ada: [
    'INSERT LogTable',
    'UPDATE Cliente Cap Citta Civico CodiceFiscale Cognome DataNascita Foto Genere Indirizzo IndirizzoGeo Latitudine Longitudine Nome PV Telefono',
  ],
  gino: ['INSERT LogTable', 'UPDATE Esercente Cap Citta CodiceFiscale Cognome Indirizzo Nome PV Telefono'],
  // A manager of the town, whose work is the back office.
  capo: ['INSERT LogTable'],
} as const

let cloud: AppCloud

// `noteChanges` comes last, so that the planted rows and the added manager don't count as changes
// of the first visitor.
beforeAll(async () => {
  cloud = await openAppCloud({ install: installTown })
  await plantRows(cloud.sql)
  // Makes a manager from ada's row. Only the four named columns are replaced, everything else is
  // the same as hers.
  await cloud.sql.query(
    `insert into "Utente" select (jsonb_populate_record(u, jsonb_build_object('Codice', gen_random_uuid(),
            'IDCodice', gen_random_uuid(), 'Username', 'capo', 'Ruolo', $1::int))).* from "Utente" u where "Username" = 'ada'`,
    [vlRuolo.GestoreApp],
  )
  await noteChanges(cloud.sql)
})
afterAll(() => cloud.close())

test.each(Object.entries(VISITORS))(
  '%s sees and changes what is his, and nothing else',
  async (name, changes) => {
    const claim = await claimOf(name)
    const heard: string[] = []
    const written: string[] = []
    // All connections of a visitor add to the same two lists, so one look at the end covers
    // everything: `heard` for what reached the phone, `written` for log and trace.
    const connect = async () => record(listen(await cloud.connect(claim), heard), written)
    const link = await connect()
    for (const documentClass of classesOf(link)) {
      // Up to two rows of each class are tried: the planted one, which belongs to somebody else,
      // and one that is linked to the visitor.
      const keys = [
        ...(await findRow(documentClass, [PLANTED])),
        ...(await findRow(documentClass, Object.values(link.cloudSession().visitor))),
      ]
      // Refused commands don't reject, as `dare` catches that, so all of them are sent whatever
      // becomes of the others.
      await Promise.all(attempts(documentClass, keys).map((command) => dare(link, command)))
      // Only classes with operations on the cloud have an entry with `call`. For the others the
      // loop below has nothing to do.
      const operations = documentsOf(link.cloud).cloudParts.get(documentClass.schema.className)?.call ?? {}
      // One of them signs out.
      for (const met of Object.keys(operations)) await callAllWays(await connect(), documentClass, met)
    }
    const seen = [...new Set(plantedIn(heard.join()))]
    // Secret columns must not arrive even from tables whose rows are public.
    expect(seen.filter(isSecret)).toEqual([])
    // The lists must be equal, so the test also fails when a public table is no longer heard.
    // `PUBLIC_TABLES` has to stay sorted for this.
    expect([...new Set(seen.map((name) => name.split('.')[0]!))].toSorted()).toEqual(PUBLIC_TABLES)
    expect(await takeChanges(cloud.sql)).toEqual(changes)
    // Stricter than for the phone: no planted value at all may get into log or trace, whether
    // secret or not.
    expect([...new Set(plantedIn(written.join()))]).toEqual([])
    expect(plantedIn(await takeDiary()).filter(isSecret)).toEqual([])
  },
  // Thousands of commands, also on a busy machine.
  300_000,
)

/** `name`: as "Table.column". */
function isSecret(name: string): boolean {
  // "Negozio.Nome" is looked up as column "Nome" of table "Negozio". A table without an entry has
  // no secret columns.
  const [table = '', column = ''] = name.split('.')
  return secretColumns.get(table)?.has(column) ?? false
}

/** What the visitor has left there. */
async function takeDiary(): Promise<string> {
  // Removes all rows but the planted one, so that the next visitor starts with an empty diary.
  const { rows } = await cloud.sql.query(`delete from "LogTable" where "Codice" <> $1 returning *`, [PLANTED])
  // The deletion is itself noted as a change. It is taken away here, or it would show up among
  // those of the next visitor.
  await takeChanges(cloud.sql)
  return JSON.stringify(rows)
}

test('who looks for a record learns nothing of those of others, not even that some would fit', async () => {
  const { phone } = await cloud.connect(await claimOf('ada'))
  // Both users fit each of the conditions: names separated by a semicolon, and ranges such as
  // 'ada@' to 'adb'. Ada must get her own record as if gino's didn't exist.
  const found = new Utente(phone, { IDApp: TENANT, Username: 'ada;gino', Email: 'ada@:adb;gino@:ginp' })
  expect(await found.load({ useQBE: true })).toBe(true)
  expect(found.Username).toBe('ada')
})

/** Collects what the cloud writes into its log and into the trace, with all statements. */
function record(link: PhoneAndCloud, written: string[]): PhoneAndCloud {
  const write = (...what: unknown[]): unknown => written.push(JSON.stringify(what))
  // Closes each recorder one turn later, so that the trace gets saved without anybody asking for
  // it.
  const expect = (recorder: Recorder): void => nextTurn(() => recorder.close())
  const traceStore = { expect, save: write, update: write }
  // Replaces the store and the log of the running application by `write`, and switches the trace
  // on together with its queries. Otherwise there would be little to search for planted values.
  Object.assign(link.cloud, {
    traceStore,
    logWriter: write,
    params: { enableDttTrace: 'true', logDttQueries: 'true' },
  })
  return link
}

async function claimOf(name: string): Promise<Claim> {
  // Each guest gets a new key and is nobody the town knows.
  if (name === 'guest') return { launcher, guest: crypto.randomUUID() }
  // To sign in without a password, the user is read in a session on the side of the cloud, and the
  // login key is made from his record.
  const session = (await cloud.connect({ launcher })).cloudSession()
  const [user] = await Utente.loadCollection(session, { Username: name })
  return { launcher, username: name, loginKey: await loginKeyOf(session, user!) }
}

function classesOf({ cloud: application }: PhoneAndCloud): DocumentClass[] {
  // Names for which no class is found are left out.
  return application.classes.names().flatMap((name) => findDocumentClass(application, name) ?? [])
}

/** The key of a row that has to do with one of them. */
async function findRow({ schema }: DocumentClass, keys: readonly unknown[]): Promise<object[]> {
  // Only properties with a column of their own in the database can be searched. Those that exist
  // in memory alone have no `dmCode`.
  const columns = schema.properties.filter(({ datatype, dmCode }) => datatype === 'id' && dmCode)
  if (columns.length === 0) return []
  const quoted = (properties: readonly DocumentProperty[]): string =>
    properties.map(({ dmCode }) => `"${dmCode}"`).join()
  // A row fits when any of its id columns equals any of the keys. Both sides are compared as text,
  // hence the lower case. Only the key columns come back, which is enough to address the row.
  const { rows } = await cloud.sql.query<object>(
    `select ${quoted(schema.keys)} from "${schema.dmCode}" where array[${quoted(columns)}]::text[] && $1 limit 1`,
    [keys.map((key) => String(key).toLowerCase())],
  )
  return rows
}

/**
 * Builds every command that a phone could send for a class, without regard to what its screens
 * offer. Methods are collected from the prototype and from the enumerable static properties.
 */
function attempts({ schema, prototype, ...statics }: DocumentClass, keys: readonly object[]): Command[] {
  const type = { '@s.type': schema.className }
  const columns = schema.properties.filter(({ pk }) => !pk)
  // One value for each column that isn't a key, chosen by type of data: true for 'b', 8 for types
  // that `TAKEN` doesn't have.
  const values = Object.fromEntries(columns.map(({ name, datatype }) => [name, TAKEN[datatype ?? ''] ?? 8]))
  // Gives null as the old value of each column, which differs from the value sent along in the
  // update.
  const before = Object.fromEntries(columns.map(({ name }) => [`@o.${name}`, null]))
  const opts = { childLevel: ALL_LEVELS }
  const save = (doc: object): Command => ({ id: 'remoteSave', opts, doc: { ...type, ...doc } })
  const methods = [...Object.getOwnPropertyNames(prototype), ...Object.keys(statics)]
  // First come loading everything and inserting a new record. Then each key is loaded, also with
  // its collections, inserted once more, updated and deleted, and every method is called on it.
  // With no keys, only the first two remain.
  return [
    { id: 'remoteLoad', opts: { ...opts, loadType: loadTypes.loadCollection }, doc: type },
    save({ ...values, Codice: crypto.randomUUID(), '@s.inserted': true }),
    ...keys.flatMap((key) => [
      { id: 'remoteLoad', opts: { ...opts, loadType: loadTypes.load }, doc: { ...type, ...key } },
      ...schema.collections.map(({ name: collName }) => ({
        id: 'remoteLoad',
        opts: { ...opts, loadType: loadTypes.loadChildCollection },
        doc: { ...type, ...key },
        collName,
      })),
      save({ ...values, ...key, '@s.inserted': true }),
      save({ ...values, ...before, ...key, '@s.loaded': true }),
      save({ ...key, '@s.loaded': true, '@s.deleted': true }),
      ...methods.map((met) => ({ id: 'remoteCall', doc: { ...type, ...key }, met, args: [] })),
    ]),
  ]
}

/**
 * This and `TAKEN` stand below the function that uses them. It is called only when the tests run,
 * and by then both have their values.
 */
const { loadTypes } = documentLists
/** What people type. It must not be read anywhere but in the database. */
const TYPED = '{"¤typed.text¤'
/** By type of data; numbers for all others. */
const TAKEN: Readonly<Record<string, unknown>> = {
  id: PLANTED,
  vc: 'X',
  cl: 'X',
  b: true,
  da: '2001-01-01',
  dt: '2001-01-01',
  ti: '01:01',
}

async function callAllWays(
  link: PhoneAndCloud,
  { schema: { className, properties } }: DocumentClass,
  met: string,
): Promise<void> {
  // A record that has the planted key in every property, whatever its type.
  const record = Object.fromEntries(properties.map(({ name }) => [name, PLANTED]))
  const town = { type: 'doc', data: { '@s.type': Appl.schema.className, Codice: TENANT } }
  // Six calls for each operation: without arguments, with eight planted keys, with eight typed
  // texts, with one list, with one record, and with the town's record eight times. They run one
  // after the other on the same connection.
  for (const args of [
    ...[[], Array<string>(8).fill(PLANTED), Array<string>(8).fill(TYPED), [[PLANTED]], [record]].map(
      (values) => values.map((data) => ({ data })),
    ),
    // Where a text is expected, the cloud may write the record as one.
    Array.from({ length: 8 }, () => town),
  ])
    await dare(link, { id: 'remoteCall', class: className, met, args })
}

/** What comes of it shows in what was heard, and in the database. */
async function dare({ phone }: PhoneAndCloud, command: Command): Promise<void> {
  // A refusal is a normal outcome here and must not end the test.
  await phone.sync!.DO.sendCommand(command).catch(() => undefined)
}
