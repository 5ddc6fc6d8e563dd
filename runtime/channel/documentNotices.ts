// Tells sessions that a document has changed, so that they can update their copies of it.

import { nextTurn } from '../../common/turns'
import { Document } from '../documents/document'
import type { DocUpdateOptions } from '../documents/documentPlugin'
import type { SyncDO } from './syncDO'
import type { SyncMessage } from './types'

const UPDATE = 'docUpdate'

export function isDocumentNotice({ class: handler, type }: SyncMessage): boolean {
  return handler === 'DO' && type === UPDATE
}

export class DocumentNotices {
  /** All documents of one turn are announced together. */
  private waiting: Document[] = []

  constructor(private readonly plugin: SyncDO) {}

  notify(document: Document, options: DocUpdateOptions): void {
    const { allSessions, ...others } = options
    const message: SyncMessage = {
      type: UPDATE,
      class: this.plugin.id,
      options: others,
      topics: 'topics' in options ? options.topics : '*',
      doc: document.intoJSON({ skipStatus: false, skipOriginals: false, childLevel: 0 }),
      // The message counts as a phone's: this session has handled it, and phones hear of changes in another way.
      fromProxy: true,
    }
    const { sync } = this.plugin
    const send = (): void => sync.run(() => sync.sendMessage({ ...message }))
    const { dataStore } = document
    if (allSessions && !sync.app.runsLocally()) {
      // Nobody else hears of it before it is stored.
      if (dataStore?.isInTransaction()) dataStore.onTransactionEnd((isStored) => isStored && send())
      else send()
    }
    this.take(message)
  }

  /** Gives what its visitor may see of the change to a session whose documents are behind this one. */
  passOn({ class: handler, type, doc }: SyncMessage): void {
    const { sync } = this.plugin
    // Other sessions get the same message.
    const visible = sync.cloudSide.visibleJson(sync.app, structuredClone(doc))
    if (visible !== undefined) sync.sendMessageToProxy({ class: handler, type, doc: visible })
  }

  take({ doc }: SyncMessage): void {
    const { app } = this.plugin.sync
    let document: Document
    try {
      document = Document.fromJSON(app, doc, { source: 'own' })
    } catch (error) {
      this.plugin.sync.warn(`A notice of a changed document was dropped: ${String(error)}`)
      return
    }
    document.deleteFromCache()
    if (this.waiting.length === 0) nextTurn(() => this.tell())
    this.waiting.push(document)
  }

  private tell(): void {
    const documents = this.waiting
    this.waiting = []
    for (const document of documents) {
      this.plugin.sync.app.handleDocUpdate(document)
      document.loaded = true
      document.setOriginal({ childLevel: 0 })
    }
  }
}
