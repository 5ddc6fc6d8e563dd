// Copies that were there when their class began to be loaded anew, and that haven't come again yet. They stay until all others
// have come. Those that are left then are gone on the cloud.

import type { Database } from '../../../database/database'
import { ensureTable } from '../../../database/ownTable'
import type { OwnTable } from '../../../database/ownTable'
import type { Document } from '../../../documents/document'
import type { DocumentSchema } from '../../../documents/documentSchema'
import { fieldOf } from '../../../documents/saving/statements'
import type { Session } from '../../../session/session'
import { copiedClasses } from '../copyKeeper'

const STALE: OwnTable = {
  name: 'z_stale',
  creation: ['create table z_stale (class text, key text, primary key (class, key))'],
}

export class StaleCopies {
  constructor(
    private readonly session: Session,
    private readonly store: Database,
  ) {}

  /** All copies of the class that are there now have to come again. */
  async mark(schema: DocumentSchema): Promise<void> {
    await this.forget(schema)
    const text = `insert into z_stale select ${this.classText(schema)}, ${this.keyOf(schema)} from ${this.tableOf(schema)}`
    await this.store.executeSQL(text, false)
  }

  /** This one has come. */
  async unmark(document: Document): Promise<void> {
    const { schema } = document
    const key = schema.keys.map((property) => property.toSql(document.getColumn(property.name), this.store))
    await this.store.executeSQL(
      `delete from z_stale where class = ${this.classText(schema)} and key = ${joined(key)}`,
      false,
    )
  }

  /** Removes those that haven't come again. */
  async sweep(schema: DocumentSchema): Promise<void> {
    await this.deleteRows(schema, `select key from z_stale where class = ${this.classText(schema)}`)
    await this.forget(schema)
  }

  /**
   * `keys`: the query that finds them. A document has a row in the table of each class that its own one extends, too. It
   * stays where that table has copies for itself.
   */
  private async deleteRows(schema: DocumentSchema, keys: string): Promise<void> {
    const { baseMD: base } = schema
    const copied = copiedClasses(this.session.application).map((other) => other.schema.dmCode)
    // The query may look into the extending table, so that one comes last.
    if (base?.dmCode && !copied.includes(base.dmCode)) await this.deleteRows(base, keys)
    const text = `delete from ${this.tableOf(schema)} where ${this.keyOf(schema)} in (${keys})`
    await this.store.executeSQL(text, false)
  }

  private async forget(schema: DocumentSchema): Promise<void> {
    await ensureTable(this.session, this.store, STALE)
    await this.store.executeSQL(`delete from z_stale where class = ${this.classText(schema)}`, false)
  }

  private classText({ className }: DocumentSchema): string {
    return this.store.toSql(className, 'vc')
  }

  private tableOf({ dmCode }: DocumentSchema): string {
    return this.store.quote(dmCode!)
  }

  private keyOf(schema: DocumentSchema): string {
    return joined(schema.keys.map((property) => this.store.quote(fieldOf(property, schema))))
  }
}

/** One text of all key columns. */
function joined(expressions: readonly string[]): string {
  return [...expressions, "''"].join(`||'|'||`)
}
