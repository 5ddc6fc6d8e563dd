// Saves a phone's documents on the cloud. When no answer comes, the cloud may have stored the save or not. The save
// then stays open: changes to its documents are noted as if it still ran, and the next save of any of them first asks
// what has become of it.

import { isGone } from '../changes/documentState'
import type { Edits } from './edits'
import { RunningSave } from './runningSaves'

/** Tells whether the documents are stored. */
type Outcome = () => Promise<boolean>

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

/**
 * `send` reads the answer into the documents. What their user has done since then comes on top of it. `isPart`: the documents still
 * count as changed afterwards.
 */
export async function saveOnCloud(edits: Edits, send: Outcome, isPart = false): Promise<boolean> {
  try {
    const isStored = await send()
    end(edits, isStored && !isPart)
    return isStored
  } catch (error) {
    if (error instanceof UnansweredSave) leaveOpen(edits, error.ask)
    else end(edits, false)
    throw error
  }
}

function end(edits: Edits, isStored: boolean): void {
  edits.putBack(isStored)
  for (const document of edits.roots) if (isGone(document)) document.collection?.remove(document)
}

/** Nobody waits for the answer any more. Whoever needs it asks for it, together with all others who do. */
function leaveOpen(edits: Edits, ask: Outcome): void {
  let asked: Promise<void> | undefined
  // When asking fails, the save stays open.
  const endAsAnswered = async (): Promise<void> => end(edits, await ask())
  edits.save.end()
  edits.save = new RunningSave('sending')
  edits.save.askOutcome = () => (asked ??= endAsAnswered().finally(() => (asked = undefined)))
}
