// The documents of one answer of the server. Several of its entries may be about the same document, and some documents can
// only be stored after others.

import { plainText } from '../../../../common/texts'
import type { Database } from '../../../database/database'
import { loadByDNA, parseDNA } from '../../../documents/dna'
import type { Document } from '../../../documents/document'
import { findDocumentClass } from '../../../documents/documentClasses'
import { toError } from '../../../errors/exceptions'
import type { Session } from '../../../session/session'
import type { CopiedRows } from '../phone/copiedRows'
import { isSame } from '../ownJson'
import { decoded, errorsIn, namesIn, takeValues } from './changeForms'
import type { SentDocument } from './changeForms'

/** What the server says of a change: it couldn't store it, or the document is wrong there and must not be stored here. */
const REFUSED = 1
const WRONG = 2
const ALL_LEVELS = 9999

export interface Counts {
  /** The server's entries about documents that may be stored here. */
  processedDocs: number
  /** Documents that were stored here. */
  actualDocument: number
  /** Values that were taken. */
  totalChanges: number
}

export interface Reception {
  readonly counts: Counts
  /** Documents of earlier answers that couldn't be stored yet. */
  readonly earlier: readonly Document[]
  readonly store: Database
  readonly rows: CopiedRows
  /** Whether documents of the class only take what nobody has changed here meanwhile. */
  readonly comparesOld: (className: string) => boolean
  /** Whether the server names the properties of whole documents by their position. */
  readonly isByPosition: (className: string) => boolean
  /** Documents of another domain are left out. Empty: all of them may come. */
  readonly domain: string
}

/** A value of the server that wasn't taken, because the phone has another one than the server believed. */
export interface Conflict {
  readonly document: Document
  readonly property: string
}

export class ReceivedDocuments {
  /** What the server has to say against documents, by their names. */
  readonly refused = new Map<string, string>()
  readonly serverErrors: Document[] = []
  readonly conflicts: Conflict[] = []
  /** Those that can't be stored here. */
  failed: readonly Document[] = []
  /** The documents in the order in which they came, and those of them that may still change. */
  private readonly documents = new Set<Document>()
  private readonly open = new Map<string, Document>()
  private readonly gone = new Set<string>()
  private readonly pieces

  constructor(
    private readonly session: Session,
    private readonly reception: Reception,
  ) {
    this.pieces = session.application.longWork.begin(session)
    for (const document of reception.earlier) {
      this.documents.add(document)
      if (!document.deleted) this.open.set(document.getDNA(), document)
    }
  }

  async take(sent: SentDocument): Promise<void> {
    if (this.pieces.isOver()) await this.pieces.next()
    const names = namesIn(sent)
    const dna = names.at(-1) ?? ''
    const Content = findDocumentClass(this.session.application, parseDNA(dna).className)
    if (!Content?.schema.services.includes('synchronization')) {
      this.session.dttobj.addWarning('', `The server has sent a document that nobody copies: ${dna}`)
      return
    }
    const state = Number(sent.ss_err ?? 0)
    const isStored = state !== WRONG
    if (isStored) this.reception.counts.processedDocs++
    const document = await this.find(dna, sent, isStored)
    const texts = errorsIn(sent)
    if (texts.length > 0 || state > 0) this.refused.set(dna, texts.join('\n'))
    if (state === REFUSED) this.addError(await loadByDNA(this.session, dna, { skipLoad: true }), sent)
    if (state === WRONG) this.addError(document, sent)
    if (!isStored || !this.isInDomain(document)) return
    this.documents.add(document)
    if (sent.ss_stt === 'D') {
      document.deleted = true
      // Whatever comes of it later is a new document.
      this.open.delete(dna)
      this.gone.add(dna)
      return
    }
    await this.connect(document, names.at(-2))
    this.takeValues(document, sent)
  }

  /** Stores them. Those that fail are tried again as long as that helps any of them. */
  async store(): Promise<void> {
    let before = Infinity
    this.failed = [...this.documents]
    while (this.failed.length > 0 && this.failed.length < before) {
      before = this.failed.length
      const failed: Document[] = []
      for (const document of this.failed) if (!(await this.storeOne(document))) failed.push(document)
      this.failed = failed
    }
    if (this.failed.length > 0)
      this.session.dttobj.addWarning('', `${this.failed.length} documents of the server can’t be stored`)
  }

  private async storeOne(document: Document): Promise<boolean> {
    if (this.pieces.isOver()) await this.pieces.next()
    const { rows, counts, isByPosition } = this.reception
    document.clearErrors()
    try {
      if (document.deleted) await rows.remove(document.getDNA())
      else {
        const isTrusted = !document.loaded && isByPosition(document.schema.className)
        if (!isTrusted && !(await document.validate({ reason: 'sync', childLevel: ALL_LEVELS }))) return false
        await rows.put(document.intoJSON({ skipStatus: false, childLevel: 0 }))
      }
    } catch (error) {
      document.setError(toError(error).message)
      return false
    }
    counts.actualDocument++
    return true
  }

  private async find(dna: string, sent: SentDocument, isStored: boolean): Promise<Document> {
    const known = isStored && this.open.get(dna)
    if (known) return known
    const document = await loadByDNA(this.session, dna, { skipLoad: true })
    if (!this.gone.has(dna))
      await document.load({ childLevel: 0, reload: true, remote: false, dataStore: this.reception.store })
    if (isStored) this.open.set(dna, document)
    return document
  }

  private takeValues(document: Document, sent: SentDocument): void {
    const { counts, comparesOld, isByPosition } = this.reception
    const { className } = document.schema
    const isLocked = comparesOld(className)
    counts.totalChanges += takeValues(document, sent, {
      isByPosition: !document.loaded && isByPosition(className),
      mayTake: (property, old) => {
        if (!isLocked || old === undefined || isSame(old, document.getOriginalValue(property))) return true
        this.conflicts.push({ document, property })
        return false
      },
    })
  }

  private addError(document: Document, sent: SentDocument): void {
    document.inserted = sent.ss_stt === 'I'
    document.deleted = sent.ss_stt === 'D'
    takeValues(document, sent)
    for (const { name, tag = name } of document.schema.properties) {
      const text = sent[`${tag}_err`] ?? sent[`${name}_err`]
      if (text !== undefined) document.setError(decoded(text), name)
    }
    const whole = Object.keys(sent).filter((key) => /^do_err\d+$/.test(key))
    if (whole.length > 0) document.setError(whole.map((key) => decoded(sent[key])).join('\n'))
    this.serverErrors.push(document)
  }

  private isInDomain(document: Document): boolean {
    const { domain } = this.reception
    const own = plainText(document.do_domain ?? '')
    if (domain === '' || own === '' || own.startsWith(domain)) return true
    this.session.dttobj.addWarning('', `The document is of another domain: ${document.getDNA()}`)
    return false
  }

  /** A child knows its parent by key, which the server doesn't repeat. */
  private async connect(document: Document, above: string | undefined): Promise<void> {
    if (above === undefined) return
    const parent = await loadByDNA(this.session, above, { skipLoad: true })
    const { className } = document.schema
    const definition = parent.schema.collections.find(({ contentType }) => contentType === className)
    for (const [i, name] of (definition?.fks ?? []).entries())
      document.assignValue(name, parent.getColumn(definition!.pks[i]!), false)
  }
}
