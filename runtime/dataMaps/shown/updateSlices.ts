// Divides the time for showing rows among the maps of a session. After each short slice the page can show what has come
// and react to the user, however long the lists are.

import { nextTurn } from '../../../common/turns'
import type { Session } from '../../session/session'

/** Milliseconds of the first slice, and of the slices after it. Placing the rows then takes half as long again. */
const FIRST_SLICE = 3
const SLICE = 2
/** Milliseconds between two slices, so that there is about one for each frame of the page. */
const PAUSE = 16
/** The rows that fill a screen. A slow phone may take longer for them, so that they appear together. */
const SCREENFUL = 40
const LONGEST_SLICE = 50

/** The time for one piece of the work. */
export class Slice {
  private readonly start = performance.now()

  /** `rows`: how many have come since the work began. */
  constructor(
    private readonly isFirst: boolean,
    public rows = 0,
  ) {}

  get isOver(): boolean {
    const passed = performance.now() - this.start
    if (this.rows < SCREENFUL) return passed >= LONGEST_SLICE
    return passed >= (this.isFirst ? FIRST_SLICE : SLICE)
  }

  countRow(): void {
    this.rows++
  }
}

export interface SlicedWork {
  /** Works until the slice is over. Gives whether something is left. */
  runIn(slice: Slice): boolean
}

declare module '../../session/session' {
  interface Session {
    rowSlices?: UpdateSlices
  }
}

export function addToSlices(session: Session, work: SlicedWork): void {
  session.rowSlices ??= new UpdateSlices()
  session.rowSlices.add(work)
}

class UpdateSlices {
  private readonly waiting = new Set<SlicedWork>()
  private isAsked = false

  add(work: SlicedWork): void {
    this.waiting.add(work)
    if (this.isAsked) return
    this.isAsked = true
    nextTurn(() => this.run(new Slice(true)))
  }

  private run(slice: Slice): void {
    try {
      for (const work of this.waiting) {
        this.waiting.delete(work)
        if (work.runIn(slice)) this.waiting.add(work)
        if (slice.isOver) break
      }
    } finally {
      this.isAsked = this.waiting.size > 0
      if (this.isAsked) setTimeout(() => this.run(new Slice(false, slice.rows)), PAUSE)
    }
  }
}
