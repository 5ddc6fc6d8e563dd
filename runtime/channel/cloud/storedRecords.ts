// What is stored of the documents that a phone has sent. The database is asked once for many documents of a class.

import { isGuid } from '../../../common/ids'
import { plainText } from '../../../common/texts'
import { isNull } from '../../../common/values'
import { Collection } from '../../documents/collection'
import type { Document } from '../../documents/document'
import type { DocumentClass } from '../../documents/documentClass'
import { FOUND_SEVERAL } from '../../documents/loading/documentLoading'
import type { Session } from '../../session/session'

type Key = Readonly<Record<string, unknown>>

const MOST_AT_ONCE = 100

export class StoredRecords {
  /** By class and key. It is also known which ones aren't there. */
  private readonly known = new Map<string, Document | undefined>()

  /** `documents`: all about which the caller may ask. */
  constructor(private readonly documents: readonly Document[]) {}

  /** The record that a document changes or deletes. The phone says which key it had before. */
  async of(document: Document): Promise<Document | undefined> {
    const key = namedKeys(document).at(-1)
    return key && this.find(document, key)
  }

  /** All that a save of the document might touch: an insert, or another key, may meet an existing record. */
  async touchedBy(document: Document): Promise<Document[]> {
    const found: Document[] = []
    for (const key of namedKeys(document)) {
      const record = await this.find(document, key)
      if (record) found.push(record)
    }
    return found
  }

  private async find({ app, class: content }: Document, key: Key): Promise<Document | undefined> {
    const name = nameOf(content, key)
    if (!this.known.has(name)) await this.read(app, content, new Map([[name, key]]))
    return this.known.get(name)
  }

  private async read(app: Session, content: DocumentClass, asked: Map<string, Key>): Promise<void> {
    // A class that finds its documents by itself needs the key of each.
    const isAlone = content.prototype.beforeLoad !== undefined || content.isRemoteFor(app)
    if (!isAlone) this.addOthers(content, asked)
    const records = asked.size > 1 ? await loadRecords(app, content, [...asked.values()]) : []
    const found = new Map(records.map((record) => [nameOf(content, record.values), record]))
    if (found.size < records.length) throw new Error(FOUND_SEVERAL)
    const isNoneThere = asked.size > 1 && records.length === 0
    // Databases compare texts in their own ways, so what seems to be missing may be there in another spelling.
    for (const [name, key] of asked)
      this.known.set(name, found.get(name) ?? (isNoneThere ? undefined : await load(app, content, key)))
  }

  private addOthers(content: DocumentClass, asked: Map<string, Key>): void {
    for (const document of this.documents) {
      if (document.class !== content) continue
      for (const key of namedKeys(document)) {
        if (asked.size === MOST_AT_ONCE) return
        const name = nameOf(content, key)
        if (!this.known.has(name)) asked.set(name, key)
      }
    }
  }
}

/** The keys that a document has, and had before, as far as they are complete. */
export function namedKeys(document: Document): Key[] {
  const { keys } = document.schema
  const current = keys.map(({ name }) => document.getColumn(name))
  const former = keys.map(({ name }) => document.getOriginalValue(name))
  const isSame = current.every((value, i) => value === former[i])
  return (isSame ? [current] : [current, former])
    .filter((values) => values.length > 0 && !values.some(isNull))
    .map((values) => Object.fromEntries(keys.map(({ name }, i) => [name, values[i]])))
}

function nameOf({ schema }: DocumentClass, key: Key): string {
  const texts = schema.keys.map(({ name }) => plainText(key[name]))
  return JSON.stringify([
    schema.className,
    ...texts.map((text) => (isGuid(text) ? text.toLowerCase() : text)),
  ])
}

async function load(app: Session, content: DocumentClass, key: Key): Promise<Document | undefined> {
  const record = new content(app, key)
  return (await record.load({ reload: true })) ? record : undefined
}

/** Those of the class that have one of these keys. */
export async function loadRecords(
  app: Session,
  content: DocumentClass,
  keys: readonly Key[],
): Promise<Document[]> {
  const collection = new Collection(app, content)
  const any = keys.map((key) => ({
    all: Object.entries(key).map(([column, value]) => ({ column, is: 'eq' as const, value })),
  }))
  await collection.load({ where: { any } })
  return [...collection] as Document[]
}
