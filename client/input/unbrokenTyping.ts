// When a list is sorted, its fields get other records, also the one in which somebody is typing. Until he pauses he types on as
// before: what would take the field from him waits, with all that comes after it.

import type { ClientCommand } from '../../common/protocol'
import { isRecord } from '../../common/values'
import type { Client } from '../client'
import { Element } from '../element/element'
import { isDateInput } from '../element/errors'
import { ROW } from './seenTaps'

/** Milliseconds without a key after which the next one is likely to take a while. */
const PAUSE = 1000
/** The rest of the page can't wait for ever. */
const LONGEST_WAIT = 5000
/** With these keys he asks the app for something, and expects its answer, unless they bring him to the next field. */
const ASKING = /^(Enter|Escape|Page\w+|F\d+)$/

export class UnbrokenTyping {
  private typedAt = -Infinity
  private heldSince = 0
  private held: (readonly ClientCommand[])[] = []

  /** `run`: takes the commands that had to wait. */
  constructor(
    private readonly client: Client,
    private readonly run: (commands: readonly ClientCommand[]) => void,
  ) {
    const note = (isTyping: boolean): void => {
      this.typedAt = isTyping ? performance.now() : -Infinity
      if (!isTyping) this.release()
    }
    // Whoever goes to a field is about to type.
    const notePlace = (former?: EventTarget | null): void => {
      const isTyping = (): boolean => isInField() && document.activeElement !== former
      // The key itself may still bring him to the next field.
      this.typedAt = isTyping() ? performance.now() : -Infinity
      setTimeout(() => note(isTyping()))
    }
    const options = { capture: true, passive: true }
    const noteKey = ({ key, isComposing, target }: KeyboardEvent): void => {
      if (ASKING.test(key) && !isComposing) notePlace(target)
      else note(true)
    }
    window.addEventListener('keydown', noteKey, options)
    // Whoever dictates or pastes presses no key.
    window.addEventListener('beforeinput', () => note(true), options)
    window.addEventListener('click', () => notePlace(), options)
  }

  /** False when the commands may run now. */
  holdsBack(commands: readonly ClientCommand[]): boolean {
    const now = performance.now()
    if (this.held.length === 0) {
      if (now >= this.pausedAt || !commands.some((command) => this.takesField(command))) return false
      this.heldSince = now
      this.wait()
    }
    this.held.push(commands)
    return true
  }

  /** The rest of a date can't be typed in another field. So its user has more time to look it up. */
  private get pausedAt(): number {
    return this.typedAt + (isDateInput(document.activeElement) ? LONGEST_WAIT : PAUSE)
  }

  private wait(): void {
    const left = Math.min(this.pausedAt, this.heldSince + LONGEST_WAIT) - performance.now()
    if (left > 0) setTimeout(() => this.wait(), Math.min(left, PAUSE))
    else this.release()
  }

  /** The commands that wait run now. */
  release(): void {
    for (const commands of this.held.splice(0)) this.run(commands)
  }

  /** Whether the field in which the user is gets another record. */
  private takesField({ id, obj = '', cnt }: ClientCommand): boolean {
    if (id !== 'updateElement' || !isRecord(cnt) || cnt.dataTurn === undefined) return false
    const field = this.client.eleMap.get(obj)
    return (
      field instanceof Element &&
      field.dataTurn !== cnt.dataTurn &&
      // A form shows the next record because its user has asked for that.
      field.domObj.closest(ROW) !== null &&
      field.domObj.contains(document.activeElement)
    )
  }
}

const isInField = (): boolean => document.activeElement?.matches(':read-write, select') ?? false
