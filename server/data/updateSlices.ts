// Divides the time for showing rows among the maps of a session. After each short slice the page can show what has come
// and react to the user, however long the lists are.

import { nextTurn } from '../../common/turns'

/** Milliseconds of the first slice, which shows what the user needs at once, and of the slices after it. */
const FIRST_SLICE = 5
const SLICE = 2
/** Milliseconds between two slices, so that there is about one for each frame of the page. */
const PAUSE = 16

export interface SlicedWork {
  /** Works until this time of the clock. Gives whether something is left. */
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
