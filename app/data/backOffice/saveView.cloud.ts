// Saves what somebody has edited in a view: the record itself, and its text in the view's language. Only the back
// office uses this, because phones can only read views.

import type { Document, DocumentClass, Session } from '../../../runtime'
import { findDocumentClass } from '../../../runtime/cloud'
import { dbVyk } from '../../tables/dbVyk'
import { classNameOf } from '../classNames'
import type { TextsOfView } from '../base/languageView'

/**
 * Columns that can't change once the record is stored: whose record it is, and the code of a coupon that customers
 * have.
 */
const FIXED: ReadonlySet<string> = new Set([
  'Codice',
  'IDApp',
  'IDNegozio',
  'IDProdotto',
  'IDCategoriaOpzione',
  'CodeCoupon',
])

const running = new WeakSet<Document>()

/** False when one of the two can't be stored, or while the view is being saved. Nothing has changed then. */
export async function salva(view: Document): Promise<boolean> {
  if (running.has(view)) return false
  running.add(view)
  try {
    const Codice = await dbVyk(view.app).transaction(() => store(view))
    view.assignValue('Codice', Codice)
    view.setOriginal({ childLevel: 0 })
    // What an earlier try has lacked.
    view.setError('')
    return true
  } catch (error) {
    if (!(error instanceof NotStored)) throw error
    view.setError(error.message)
    return false
  } finally {
    running.delete(view)
  }
}

/** Deletes the record with all its texts. */
export async function elimina(view: Document): Promise<boolean> {
  if (view.inserted) {
    view.deleted = true
    return true
  }
  const master = await found(masterOf(view), view.app, { Codice: view.getColumn('Codice') })
  master.deleted = true
  return master.save()
}

class NotStored extends Error {}

/** Stores the record and gives its key. */
async function store(view: Document): Promise<unknown> {
  const { app: session, inserted: isNew } = view
  const { table, by, show } = textsOf(view)
  const Master = masterOf(view)
  const master = isNew
    ? create(Master, session)
    : await found(Master, session, { Codice: view.getColumn('Codice') })
  for (const { name } of master.schema.properties.filter((property) => property.isMaster()))
    if (isNew ? name !== 'Codice' : !FIXED.has(name)) copy(view, master, name)
  await save(master)

  const ofText = { [by]: master.getColumn('Codice'), IDLingua: view.getColumn('IDLingua') }
  const Text = classOf(session, table)
  const text = isNew ? create(Text, session, ofText) : await found(Text, session, ofText)
  for (const name of show) copy(view, text, name)
  await save(text)
  return master.getColumn('Codice')
}

function masterOf({ app, schema }: Document): DocumentClass {
  return classOf(app, schema.dmCode ?? '')
}

function textsOf(view: Document): TextsOfView {
  const { texts } = view.class as DocumentClass & { readonly texts?: TextsOfView }
  if (!texts) throw new Error(`${view.schema.className} has no texts`)
  return texts
}

function classOf({ application }: Session, table: string): DocumentClass {
  const Class = findDocumentClass(application, classNameOf(table))
  if (!Class) throw new Error(`${table} has no class`)
  return Class
}

/** Values that were never set get their defaults. */
function copy(view: Document, target: Document, name: string): void {
  const value = view.getColumn(name)
  if (value !== undefined) target.setValue(name, value)
}

function create(Class: DocumentClass, session: Session, values: Record<string, unknown> = {}): Document {
  const document = new Class(session, values)
  document.inserted = true
  return document
}

async function found(
  Class: DocumentClass,
  session: Session,
  key: Record<string, unknown>,
): Promise<Document> {
  const document = await Class.loadByKey(session, key)
  if (!document) throw new Error(`${Class.schema.className} is not there`)
  return document
}

async function save(document: Document): Promise<void> {
  if (!(await document.save())) throw new NotStored(document.getDocErrors())
}
