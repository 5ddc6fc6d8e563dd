/*
 * Tests that files on disk follow the fate of the records that name them, and how files are moved
 * and addressed. `RecordFiles` ties storing and removing to the database transaction, so the tests
 * let transactions succeed or fail and then list the folder. The database is shared by the whole
 * file, while each test gets a new root folder and session.
 */
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { createTestDatabase } from '../../test/support/postgres'
import type { TestDatabase } from '../../test/support/postgres'
import { openSession } from '../../test/support/session'
import { PostgresPools } from '../../runtime/database/postgres/pools'
import { postgresClass } from '../../runtime/database/postgres/postgres'
import type { Database } from '../../runtime/database/database'
import { NodeDriver } from '../../runtime/fs/node/nodeDriver'
import type { Session } from '../../runtime/session/session'
import { dbVyk, defineDBVyk } from '../tables/dbVyk'
import { definition } from '../tables/definition'
import { moveFiles } from './files'
import { recordFileAddress, RecordFiles } from './recordFiles'

const pools = new PostgresPools()
let server: TestDatabase
let root: string
let session: Session
let database: Database

beforeAll(async () => {
  server = await createTestDatabase()
})

afterAll(async () => {
  await pools.end()
  await server.drop()
})

beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'record-'))
  const opened = openSession({
    offline: false,
    register(application) {
      application.fileDriver = new NodeDriver({ rootPath: root, publicUrl: 'http://host/app' })
      application.classes.register('DBVyk', defineDBVyk(postgresClass(pools)))
      application.remoteDBurls = { [definition.name]: server.url }
    },
  })
  session = opened.session
  database = dbVyk(session)
  // Vitest runs a returned function after the test, so each folder is deleted with its files.
  return () => rm(root, { recursive: true })
})

/**
 * The folder first appears when something is stored. Until then reading it fails, which counts as
 * no files.
 */
const stored = (): Promise<string[]> => readdir(join(root, 'files/filesApp/vyk002/Prodotto')).catch(() => [])

test('a file is stored, copied and removed with its record', async () => {
  const upload = session.fs.file('photo.jpg', 'temp')
  await upload.create()
  await upload.write('x')
  await upload.close()
  const files = new RecordFiles(session, 'Prodotto', 'vyk002')
  // The copy is on the disk before the transaction ends. The error then rolls it back, and the
  // handler that `store` has registered deletes the copy.
  const undone = database.transaction(async () => {
    await files.store(upload)
    expect(await stored()).toHaveLength(1)
    throw new Error('changed my mind')
  })
  await expect(undone).rejects.toThrow('changed my mind')
  expect(await stored()).toEqual([])

  const name = await database.transaction(() => files.store(upload))
  // Runs outside a transaction, so no handler is registered that could delete the copy later.
  const copy = await files.copy(name)
  expect(name).toMatch(/^[^/]+\.jpg$/)
  expect(await files.copy('missing.jpg')).toBe('')
  expect((await stored()).sort()).toEqual([name, copy].sort())

  // `remove` only schedules the deletion for after the commit. This transaction never commits, so
  // the file stays.
  const kept = database.transaction(async () => {
    files.remove(name)
    throw new Error('changed my mind')
  })
  await expect(kept).rejects.toThrow('changed my mind')
  // Null gives no path and is skipped, and a missing file is no error. Of the last name only the
  // part after the slash counts, so it means `copy` again, and deleting that twice does no harm.
  await database.transaction(async () => files.remove(copy, null, 'missing.jpg', `../Prodotto/${copy}`))
  expect(await stored()).toEqual([name])
})

test('a file is moved into a folder, and stays when it is there already', async () => {
  const file = session.fs.file('ricevute/1.pdf')
  await session.fs.directory('ricevute').create()
  await file.writeContent(new Uint8Array(1))
  // With or without the slash at its end, this is the folder where the file already is. Moving it
  // onto itself must not delete it.
  for (const folder of ['ricevute', 'ricevute/']) await moveFiles(session, file, folder)
  expect(await file.exists()).toBe(true)
  await moveFiles(session, file, 'archivio')
  expect([await file.exists(), await readdir(join(root, 'files/archivio'))]).toEqual([false, ['1.pdf']])
})

test('phones move files, too, though theirs can’t be put elsewhere', async () => {
  const driver = new NodeDriver({ rootPath: root, publicUrl: '' })
  // `put` always fails here, so the move only succeeds if `moveFiles` manages without it.
  driver.put = () => Promise.reject(new Error('Method not supported'))
  const { session: phone } = openSession({ register: (application) => (application.fileDriver = driver) })
  const photo = phone.fs.file('1.png')
  await photo.writeContent(Uint8Array.of(7))
  await moveFiles(phone, photo, 'foto')
  expect([await photo.exists(), await phone.fs.file('foto/1.png').readContent()]).toEqual([
    false,
    Uint8Array.of(7),
  ])
})

// Signs that could end a quoted address in a style are encoded, too: the apostrophe becomes %27
// and the brackets %28 and %29. A name is cut to its last part, so the second row stays in the
// folder of vyk002. Where app or file is empty, missing or just dots, there is no address at all.
test.each([
  ['vyk002', "d'Angelo (1).jpg", 'filesApp/vyk002/Prodotto/d%27Angelo%20%281%29.jpg'],
  ['vyk002', '../../vyk003/Negozio/logo.png', 'filesApp/vyk002/Prodotto/logo.png'],
  ['..', 'logo.png', ''],
  ['vyk002', '..', ''],
  ['', 'logo.png', ''],
  [null, undefined, ''],
])('the file %j %j has the address %j', (idApp, name, address) => {
  expect(recordFileAddress('Prodotto', idApp, name)).toBe(address)
})
