// What saves note on the documents that they have.

import type { InternalState } from '../../dataMaps/dataRow'
import type { Document } from '../document'
import type { Edits } from './edits'
import type { DocumentSave } from './runningSaves'

export interface SaveState extends InternalState {
  /** The save of the document that is running. */
  save?: DocumentSave | undefined
  validating?: boolean
  /** What its user does is noted there, for each save that runs or may still be undone. */
  edits?: Set<Edits> | undefined
  /** The document that this one was copied from for a save. */
  original?: Document | undefined
  /** What was thrown while it was saved last. */
  saveError?: Error | undefined
  /** A save has deleted it in the database. */
  isGone?: boolean | undefined
  /** By this a phone finds a new document in the answer of a save, which gives it its key. */
  place?: number | undefined
  /** A phone has sent the document, and its right to save it hasn't been checked yet. */
  isSent?: boolean
  /** Its sender may only read it, so a save leaves it out unless a hook changes it. */
  isLeftAlone?: boolean
  /** A phone's save hook has made the change of what the phone had received. */
  isOfHook?: boolean
}
