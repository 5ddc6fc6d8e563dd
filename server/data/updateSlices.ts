// Shares out the time for showing rows among the maps of a session. A slice is short, and between two the page gets the
// time to show what has come and to take the user's taps, however long the lists are.

import { nextTurn } from '../../common/turns'

/** Milliseconds of the first slice, which brings what the user sees at once, and of each that follows. */
const FIRST_SLICE = 5
const SLICE = 2
/** Milliseconds to the next slice: about one slice for each frame that the page shows. */
const PAUSE = 16

export interface SlicedWork {
  /** Works until that moment of the clock and gives whether something is left. */
  runUntil(end: number): boolean
}

export class UpdateSlices {
  private readonly waiting = new Set<SlicedWork>()
  private isAsked = false

  add(work: SlicedWork): void {
    this.waiting.add(work)
    if (this.isAsked) return
    this.isAsked = true
    nextTurn(() => this.run(FIRST_SLICE))
  }

  private run(length: number): void {
    const end = performance.now() + length
    try {
      for (const work of this.waiting) {
        this.waiting.delete(work)
        if (work.runUntil(end)) this.waiting.add(work)
        if (performance.now() >= end) break
      }
    } finally {
      this.isAsked = this.waiting.size > 0
      if (this.isAsked) setTimeout(() => this.run(SLICE), PAUSE)
    }
  }
}
