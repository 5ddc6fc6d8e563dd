// Saves of the same documents run one after another. Who saves inside a hook or a transaction can't wait, because the
// other save may be waiting for him: his save is refused.

import { turnEnded } from '../../../common/turns'
import { within } from '../../../common/within'
import type { Database } from '../../database/database'
import type { Session } from '../../session/session'
import type { Document } from '../document'
import { withDescendants } from '../tree/childCollections'
import { documentsOf } from '../documents'
import { ALL_LEVELS } from '../levels'
import type { DocumentSaveOptions } from './documentSaving'
import { Refusal } from './refusal'

/** Milliseconds. On a phone the caller may be an `onValidate` for which the save waits. */
const LONGEST_WAIT = 30_000

/**
 * "checking": it is being validated; "writing": here, with its hooks; "sending": somewhere else, so it needs nobody here;
 * "undoable": it is stored, unless the transaction around it is undone; "over".
 */
export type SaveStage = 'checking' | 'writing' | 'sending' | 'undoable' | 'over'

/** Until it is over, no other save may take its documents. */
export class RunningSave {
  readonly ended: Promise<void>
  private tellEnd = (): void => {}
  /** Only work after its commit still runs. Whoever needs the documents makes them take now what is stored, which ends the save. */
  takeStored: (() => void) | undefined
  /** It was sent, and no answer has come. Whoever needs the documents asks what has become of it, which ends the save. */
  askOutcome: (() => Promise<void>) | undefined

  constructor(public stage: SaveStage) {
    this.ended = new Promise((resolve) => (this.tellEnd = resolve))
  }

  /** Whether an `onChange` of its documents runs. Apps like to save there. */
  get isNoticed(): boolean {
    return false
  }

  end(): void {
    this.stage = 'over'
    this.tellEnd()
  }
}

/** A save of one document with its children, which it has from the first check on. */
export class DocumentSave extends RunningSave {
  constructor(
    readonly document: Document,
    /** Levels of children that it reaches. */
    readonly childLevel: number,
    /** It has waited for one that has stored the same. Unless something has changed since, there is nothing left to do. */
    readonly isRepeated: boolean,
  ) {
    super('checking')
    document.intProps.save = this
  }

  override get isNoticed(): boolean {
    const documents = withDescendants(this.document, this.childLevel)
    return documents.some(({ intProps }) => intProps.changed?.isRunning)
  }

  override end(): void {
    super.end()
    const { intProps } = this.document
    if (intProps.save === this) intProps.save = undefined
  }
}

/**
 * Waits for other saves of the document and its children, and then keeps them out. `isPart`: the caller has a transaction, for whose
 * end the other save may be waiting.
 */
export async function beginSave(
  document: Document,
  { childLevel = ALL_LEVELS, dataStore, remote }: DocumentSaveOptions,
  isPart: boolean,
): Promise<DocumentSave> {
  const store = dataStore && document.goodDataStore(dataStore) ? dataStore : document.dataStore
  // The answer from elsewhere is read into everything below.
  const reached = remote ? ALL_LEVELS : childLevel
  let isRepeated = false
  const find = (): RunningSave | undefined => {
    const above = findSaveAbove(document, 0)
    const other = above ?? findSave(withDescendants(document, reached), store)
    if (other) isRepeated = above !== undefined
    return other
  }
  const begin = (): DocumentSave => new DocumentSave(document, childLevel, isRepeated)
  const save = isPart && find() ? undefined : await whenFree(find, begin, document.app, store)
  if (save) return save
  const text = `${document.getDNA()}: not saved because another save was still in progress`
  document.app.dttobj.addWarning('', text)
  throw new Refusal()
}

/** The save of the document, or of one above it, that reaches so many levels below the document. */
export function findSaveAbove(
  { intProps: { save }, parent }: Document,
  childLevel: number,
): DocumentSave | undefined {
  return save && save.childLevel >= childLevel ? save : parent && findSaveAbove(parent, childLevel + 1)
}

/** A save that has one of the documents. Callers inside a transaction may save again what it has stored. */
export function findSave(documents: readonly Document[], store?: Database): RunningSave | undefined {
  const isInside = store?.isInTransaction() === true
  for (const { document } of documents) {
    const { save, edits = [] } = document.intProps
    const noted = [...edits].find(
      (each) => each.isSaving(document) || (each.save.stage === 'undoable' && !isInside),
    )
    if (save ?? noted) return save ?? noted?.save
  }
  return undefined
}

/** Begins once nothing is found any more that the caller must wait for. Gives nothing when he can't wait. */
export async function whenFree<T>(
  find: () => RunningSave | undefined,
  begin: () => T | Promise<T>,
  app: Session,
  store?: Database,
): Promise<T | undefined> {
  let last: RunningSave | undefined
  for (let save = find(); save; save = find()) {
    const claim = app.sync?.claim
    if (save.takeStored) save.takeStored()
    else if (save.askOutcome) await save.askOutcome()
    else {
      // Only hooks make a validation last longer.
      if (save.stage === 'checking' && mayNeedCaller(save, app, store)) await turnEnded()
      // A copy that a hook has kept of a save that has failed is never free again.
      if (save === last || mayNeedCaller(save, app, store)) return undefined
      await (save.stage === 'checking' ? within(LONGEST_WAIT, save.ended) : save.ended)
    }
    if (app.sync?.claim !== claim) throw new Error('Somebody else has signed in meanwhile')
    last = save
  }
  return begin()
}

/** Whether the save may be waiting for the caller: for a hook that he belongs to, or for the end of his transaction. */
function mayNeedCaller(
  { stage, isNoticed }: RunningSave,
  { application }: Session,
  store: Database | undefined,
): boolean {
  if (stage !== 'checking' && stage !== 'writing') return false
  const { listSaves } = application
  if (listSaves) return listSaves.current() !== undefined || store?.isInTransaction() === true
  // A phone can't tell call chains apart. While a hook runs, it may be the one who asks.
  return (stage === 'checking' && isNoticed) || documentsOf(application).openSaves.hooks.areRunning
}
