// Saves of the same documents run one after another. Who saves inside a hook or a transaction can't wait, because the
// other save may be waiting for him: his save is refused.

import { turnEnded } from '../../../common/turns'
import { within } from '../../../common/within'
import type { Database } from '../../database/database'
import type { Session } from '../../session/session'
import type { Document } from '../document'
import { withDescendants } from '../tree/childCollections'
import { documentsOf } from '../documents'

/** Milliseconds. On a phone the caller may be an `onValidate` for which the save waits. */
const LONGEST_WAIT = 30_000

/**
 * "checking": it is being validated; "writing": here, with its hooks; "sending": somewhere else, so it needs nobody here; "over":
 * only its transaction may still undo it.
 */
export type SaveStage = 'checking' | 'writing' | 'sending' | 'over'

export interface RunningSave {
  readonly stage: SaveStage
  readonly ended: Promise<void>
  /** Ends it now. Everything is stored, and only what its hooks have left for after the commit still runs. */
  readonly endEarly?: (() => void) | undefined
  /** Whether an `onChange` of its documents runs. Apps like to save there. */
  readonly isNoticed?: boolean
}

/** A save of one document. Until it ends no other one may take the document or its children. */
export class DocumentSave implements RunningSave {
  stage: SaveStage = 'checking'
  readonly ended: Promise<void>
  endEarly: (() => void) | undefined
  private tellEnd = (): void => {}

  constructor(
    private readonly document: Document,
    /** Levels of children that it reaches. */
    readonly childLevel: number,
    /** It has waited for one that has stored the same. Unless something has changed since, there is nothing left to do. */
    readonly isRepeated: boolean,
  ) {
    this.ended = new Promise((resolve) => (this.tellEnd = resolve))
    document.intProps.save = this
  }

  get isNoticed(): boolean {
    const documents = withDescendants(this.document, this.childLevel)
    return documents.some(({ intProps }) => intProps.changed?.isRunning)
  }

  end(): void {
    const { intProps } = this.document
    this.stage = 'over'
    if (intProps.save === this) intProps.save = undefined
    this.tellEnd()
  }
}

/** Begins once nothing is found any more that the caller must wait for. Gives nothing when he can't wait. */
export async function whenFree<T>(
  find: () => RunningSave | undefined,
  begin: () => T,
  app: Session,
  store?: Database,
): Promise<T | undefined> {
  let last: RunningSave | undefined
  for (let save = find(); save; save = find()) {
    // The caller may belong to the work after its commit, for which the save waits.
    if (save.endEarly) {
      save.endEarly()
      continue
    }
    // Only hooks make a validation last longer.
    if (save.stage === 'checking' && mayNeedCaller(save, app, store)) await turnEnded()
    // A copy that a hook has kept is never free again.
    if (save === last || mayNeedCaller(save, app, store)) return undefined
    const claim = app.sync?.claim
    await (save.stage === 'checking' ? within(LONGEST_WAIT, save.ended) : save.ended)
    if (app.sync?.claim !== claim) throw new Error('Somebody else has signed in meanwhile')
    last = save
  }
  return begin()
}

/** Whether the save may be waiting for the caller: for a hook that he belongs to, or for the end of his transaction. */
function mayNeedCaller(
  { stage, isNoticed = false }: RunningSave,
  { application }: Session,
  store: Database | undefined,
): boolean {
  if (stage === 'sending' || stage === 'over') return false
  const { listSaves } = application
  if (listSaves) return listSaves.current() !== undefined || store?.isInTransaction() === true
  // A phone can't tell call chains apart. While a hook runs, it may be the one who asks.
  return (stage === 'checking' && isNoticed) || documentsOf(application).openSaves.hooks.areRunning
}
