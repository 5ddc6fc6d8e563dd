// Tells a document, once for all changes of a turn, that it or something below it has changed.

import { nextTurn } from '../../../common/turns'
import { inBackground } from '../../errors/inBackground'
import type { Document } from '../document'

export interface ChangeNotice {
  isRunning: boolean
}

export function markAsChanged(document: Document): void {
  document.updateUI((row) => row.updateElement())
  const { intProps } = document
  if (document.onChange && !intProps.changed) {
    const notice: ChangeNotice = { isRunning: false }
    intProps.changed = notice
    nextTurn(() => {
      // A validation may have run the notice already. What a phone has sent waits for that one until its right to save it has been
      // checked, which nobody needs without a table.
      const isUnchecked = intProps.isSent && document.schema.dmCode !== undefined
      if (intProps.changed === notice && !isUnchecked)
        inBackground(document.app, () => document.processChange())
    })
  }
  document.parent?.markAsChanged()
}

/** Runs a waiting notice now. What the hook itself changes brings no further notice. */
export async function processChange(document: Document): Promise<void> {
  const { intProps } = document
  const notice = intProps.changed
  if (!notice || notice.isRunning) return
  notice.isRunning = true
  try {
    await document.onChange?.()
  } finally {
    intProps.changed = undefined
  }
}
