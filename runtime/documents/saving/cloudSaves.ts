// Saves a phone's documents on the cloud. When no answer comes, the cloud may have stored the save or not. The save
// then stays open: changes to its documents are noted as if it still ran, and the next save of any of them first asks
// what has become of it.

import type { Collection } from '../collection'
import type { Document } from '../document'
import type { Edits } from './edits'

/** Tells whether the documents are stored. */
type Outcome = () => Promise<boolean>

export interface CloudSave {
  /** What is done to the documents from now on. */
  readonly edits: Edits
  /** Sends the documents as they are now. */
  readonly send: Outcome
  /** The documents still count as changed afterwards. */
  readonly isPart?: boolean
}

export class UnansweredSave extends Error {
  constructor(
    message: string,
    /**
     * Asks what has become of the save, and reads the answer into the documents. A save that isn't stored by then never
     * will be. Fails as long as the cloud can't be reached.
     */
    readonly ask: Outcome,
  ) {
    super(message)
  }
}

/** The open saves, each with the way to ask for its outcome, or with the question that is on its way. */
const open = new WeakMap<Edits, Outcome>()
const asked = new WeakMap<Edits, Promise<unknown>>()

/**
 * `begin` makes the save, once all open saves of these documents have ended, and then what `wait` gives. It gives nothing when
 * there is nothing to save; the answer is true then.
 */
export async function saveOnCloud(
  subject: Document | Collection,
  begin: () => CloudSave | undefined,
  wait?: () => Promise<void> | undefined,
): Promise<boolean> {
  for (let other = ask(subject) ?? wait?.(); other; other = ask(subject) ?? wait?.()) await other
  const save = begin()
  return save ? run(save) : true
}

/** Asks what has become of an open save of these documents. */
function ask(subject: Document | Collection): Promise<unknown> | undefined {
  const edits = findOpen(subject)
  if (!edits) return undefined
  const ending = asked.get(edits) ?? run({ edits, send: open.get(edits)! })
  asked.set(edits, ending)
  return ending
}

function findOpen(subject: Document | Collection): Edits | undefined {
  const noted = subject.getAllDocuments().flatMap(({ intProps }) => [...(intProps.edits ?? [])])
  if ('rows' in subject && subject.edits) noted.push(subject.edits)
  return noted.find((edits) => open.has(edits))
}

/** Puts what the user has done since then on top of what the save has brought. */
async function run({ edits, send, isPart = false }: CloudSave): Promise<boolean> {
  try {
    const isStored = await send()
    open.delete(edits)
    edits.putBack(isStored && !isPart)
    return isStored
  } catch (error) {
    if (error instanceof UnansweredSave) {
      open.set(edits, error.ask)
      edits.leaveOpen()
    } else if (!open.has(edits)) edits.putBack(false)
    // Asking has failed, so the save stays open.
    throw error
  } finally {
    asked.delete(edits)
  }
}
