// Tells the app that rows or values of a map have changed, once for all changes of a turn.

import { nextTurn } from '../../common/turns'
import { inBackground } from '../errors/inBackground'
import type { DataMap } from './dataMap'

/** A handler that changes data itself is called again, but at most so many times. */
const MOST_REPEATS = 10

export class DataChanges {
  private state: 'idle' | 'scheduled' | 'running' = 'idle'
  private hasChangedMeanwhile = false
  private repeats = 0

  constructor(private readonly map: DataMap) {}

  note(): void {
    if (!this.map.onDataChange) return
    if (this.state === 'running') this.hasChangedMeanwhile = true
    if (this.state !== 'idle') return
    this.state = 'scheduled'
    nextTurn(() => inBackground(this.map.app, () => this.run()))
  }

  private async run(): Promise<void> {
    this.state = 'running'
    this.hasChangedMeanwhile = false
    try {
      await this.map.onDataChange?.()
    } finally {
      this.state = 'idle'
      this.runAgain()
    }
  }

  private runAgain(): void {
    if (this.hasChangedMeanwhile && this.repeats < MOST_REPEATS) {
      this.repeats++
      this.note()
      return
    }
    if (this.repeats === MOST_REPEATS) {
      const { app, pid = '', name } = this.map
      app.dttobj.addWarning(pid, `${name}.onDataChange loop detected`)
    }
    this.repeats = 0
  }
}
