// Keeps the sheets of the counter in a table, by queries instead of documents, and its pictures as files.

import { generateUID36 } from '../../../common/ids'
import { cloudPart, File, op, set, source, tableOf, value } from '../../../runtime'
import type { Database, Session } from '../../../runtime'
import { CounterSheets } from './counter'
import { diary, sheet } from './diary'

const PICTURES = 'counter'

/**
 * Looks the database up by the name in its schema. `diary` isn't the sample's main database, so
 * its queries have to go through this one.
 */
const database = (session: Session): Database => session.getDefaultInstance(diary.name) as Database

/**
 * Gives back one object with the titles as keys. `title` is the table's primary key, so no row
 * overwrites another there. An empty table gives an empty object.
 */
async function read(session: Session): Promise<Record<string, string>> {
  const { title, rows } = source(sheet)
  const found = await database(session).rows({ select: [title, rows], from: [tableOf(source(sheet))] })
  return Object.fromEntries(found.map((row) => [String(row.title), String(row.rows)]))
}

async function write(session: Session, title: unknown, rows: unknown): Promise<boolean> {
  const { name: table } = sheet
  const where = [op('=', source(sheet).title, value(String(title)))]
  const select = [set('title', value(String(title))), set('rows', value(String(rows)))]
  // Replaces a sheet by removing its row and inserting it again. That serves a new title too, for
  // which the delete finds nothing. Both belong to one transaction: if the insert fails, the old
  // row has to come back.
  await database(session).transaction(async () => {
    await database(session).execute({ qry: { type: 'd', table, where } })
    await database(session).execute({ qry: { type: 'i', table, select } })
  })
  return true
}

async function keep({ fs }: Session, picture: unknown): Promise<string> {
  // What a phone sends arrives as `unknown`, whatever the schema promises, so the type is checked
  // before anything is written.
  if (!(picture instanceof File)) throw new Error('No picture')
  await fs.directory(PICTURES).create()
  // The directory has to exist before the file is written. A generated name keeps a new picture
  // from replacing an older one.
  const file = fs.file(`${PICTURES}/${generateUID36()}.png`)
  await file.writeContent(await picture.readContent())
  // It is stored, and the server may move.
  return (await file.getPublicUrl({ relative: true })) ?? ''
}

export const counterSheets = cloudPart(CounterSheets, {
  call: {
    read: { by: 'everybody', run: read },
    write: { by: 'everybody', run: write },
    keep: { by: 'everybody', run: keep },
  },
})
