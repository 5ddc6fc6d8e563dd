// Saves of a phone's documents on the cloud.
//
// The cloud may have stored a save whose answer never came. Nobody knows until it can be asked, so the save stays open:
// what the user does to its documents is noted as while it ran, and the next save of any of them begins with its outcome.

import type { Collection } from './collection'
import type { Document } from './document'
import type { Edits } from './edits'

/** Tells whether the documents are stored. */
type Outcome = () => Promise<boolean>

export interface CloudSave {
  /** What is done to the documents from now on. */
  readonly edits: Edits
  /** Sends them as they are now. */
  readonly send: Outcome
  /** They still count as changed afterwards. */
  readonly isPart?: boolean
}

export class UnansweredSave extends Error {
  constructor(
    message: string,
    /**
     * Asks what has become of the save, and reads its answer into the documents. When it isn't stored it never will be.
     * Fails as long as the cloud can't be reached.
     */
    readonly ask: Outcome,
  ) {
    super(message)
  }
}

/** How to ask for the outcome of the open ones, and those that are being asked for. */
const open = new WeakMap<Edits, Outcome>()
const asked = new WeakMap<Edits, Promise<unknown>>()

/** `begin` is called once the open saves of these documents have ended; without anything to save all is well. */
export async function saveOnCloud(
  subject: Document | Collection,
  begin: () => CloudSave | undefined,
): Promise<boolean> {
  for (let edits = findOpen(subject); edits; edits = findOpen(subject)) {
    const ending = asked.get(edits) ?? run({ edits, send: open.get(edits)! })
    asked.set(edits, ending)
    await ending
  }
  const save = begin()
  return save ? run(save) : true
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
      edits.isOpen = true
    } else if (!open.has(edits)) edits.putBack(false)
    // Where asking has failed the save stays open.
    throw error
  } finally {
    asked.delete(edits)
  }
}
