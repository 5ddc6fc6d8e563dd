// Measures how classes are copied to a phone, and tells the app's hooks of it.

import { toError } from '../../../errors/exceptions'
import { withoutInput } from '../../../errors/withoutInput'
import type { Document } from '../../../documents/document'
import { findDocumentClass } from '../../../documents/documentClasses'
import type { DocumentJson } from '../../../documents/json/documentJson'
import { parseDNA } from '../../../documents/dna'
import { serializeError } from '../../errors'
import type { ChangesProgress, SyncDO } from '../../syncDO'
import type { Changes } from '../copyKeeper'

/** Milliseconds between two notices of how far the phone is. */
const PAUSE = 1000

export class CopyLog {
  /** The app has asked for the classes that are copied next. */
  isManual = false
  private isAsking = false
  private isLoading = false
  private changes: ChangesProgress | undefined
  private told = 0
  private readonly steps = new Map<string, number>()

  constructor(private readonly plugin: SyncDO) {}

  now(): number {
    return this.plugin.sync.ports.clock.now().getTime()
  }

  /** The phone asks for what has changed. */
  asked(): void {
    if (this.isAsking) return
    this.isAsking = true
    this.plugin.sync.perfLog.loadingStarted(this.plugin.id)
    this.tell({ status: 'started', full: false })
  }

  /** What others have changed is stored. */
  changed(started: number, { documents, gone, queued }: Changes): void {
    const { plugin } = this
    plugin.sync.perfLog.diffSaving(plugin.id, new Date(started))
    const progress = (this.changes ??= { processed: 0, queued, classes: [] })
    progress.processed += documents.length + gone.length
    progress.queued = queued
    const names = [
      ...documents.map((json) => String((json as DocumentJson)['@s.type'])),
      ...gone.map((dna) => parseDNA(dna).className),
    ]
    for (const name of names) if (!progress.classes.includes(name)) progress.classes.push(name)
    if (queued === 0) this.changes = undefined
    if (progress.processed === 0 || (queued > 0 && this.now() - this.told < PAUSE)) return
    this.told = this.now()
    plugin.sync.run(() => plugin.onVariationsProcessing?.({ ...progress }))
  }

  /** The cloud has found errors in what the user has changed. */
  refused(variationUid: string, documents: readonly Document[]): void {
    const { plugin } = this
    for (const doc of documents) {
      const text = doc.getDocErrors(0)
      if (text === '') continue
      // The cloud writes it into its log.
      const failure = new Error(withoutInput(text, doc.values))
      plugin.sync.perfLog.diffSaving(plugin.id, new Date(this.now()), failure)
      plugin.sync.run(() => plugin.onError?.({ serverSide: true, doc, variationUid }))
    }
  }

  begun(name: string, isResumed: boolean): void {
    if (!this.isLoading) {
      this.isLoading = true
      this.note({
        startTS: new Date(this.now()),
        ...(this.isManual && { manual: true }),
        ...(isResumed && { resumed: true }),
      })
      this.isManual = false
      this.tell({ status: 'started', full: true })
    }
    if (!this.known(name).startTS) this.note({ startTS: new Date(this.now()) }, name)
  }

  received(name: string, count: number, asked: number): void {
    const { loadQueriesCount = 0, loadQueriesMS = 0, recordsCount = 0 } = this.known(name)
    this.note(
      {
        loadQueriesCount: Number(loadQueriesCount) + 1,
        loadQueriesMS: Number(loadQueriesMS) + this.now() - asked,
        recordsCount: Number(recordsCount) + count,
      },
      name,
    )
    const { plugin } = this
    const step = this.steps.get(name) ?? 0
    this.steps.set(name, step + count)
    const content = findDocumentClass(plugin.sync.app.application, name)
    plugin.sync.run(() => plugin.onProgress?.({ class: content!, step, total: step + count }))
  }

  written(name: string, started: number, isLast: boolean): void {
    const saveQueriesMS = Number(this.known(name).saveQueriesMS ?? 0) + this.now() - started
    this.note({ saveQueriesMS, ...(isLast && { endTS: new Date(this.now()) }) }, name)
    if (isLast) this.steps.delete(name)
  }

  ended(failure?: unknown): void {
    const error = failure === undefined ? undefined : toError(failure)
    const status = error ? 'error' : 'completed'
    if (this.isLoading) {
      this.note({ endTS: new Date(this.now()), ...(error && { error: serializeError(error) }) })
      this.tell({ status, full: true, error })
    }
    if (this.isAsking) {
      this.plugin.sync.perfLog.loadingEnded(this.plugin.id, error)
      this.tell({ status, full: false, error })
    }
    this.isLoading = this.isAsking = false
  }

  private tell(state: Parameters<NonNullable<SyncDO['onSync']>>[0]): void {
    this.plugin.sync.run(() => this.plugin.onSync?.(state))
  }

  private known(name: string): Record<string, unknown> {
    return this.plugin.sync.perfLog.fullRecord(this.plugin.id, name)
  }

  private note(delta: Record<string, unknown>, name?: string): void {
    this.plugin.sync.perfLog.updateFull(this.plugin.id, delta, name)
  }
}
