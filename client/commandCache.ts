// The commands that wait for the loop, oldest first. Property updates that newer ones make pointless are dropped.

import type { ClientCommand } from '../common/protocol'
import { isRecord } from '../common/values'

export class CommandCache {
  private commands: ClientCommand[] = []
  /** Position of the oldest command; taking one only moves this on. */
  private first = 0

  get length(): number {
    return this.commands.length - this.first
  }

  add(commands: readonly ClientCommand[]): void {
    for (const command of commands) this.commands.push(command)
  }

  take(): ClientCommand | undefined {
    const command = this.commands[this.first]
    this.first++
    // Cutting off what was taken only when it is half of the list keeps taking cheap, however long the list.
    if (this.first * 2 >= this.commands.length) {
      this.commands = this.commands.slice(this.first)
      this.first = 0
    }
    return command
  }

  putBack(command: ClientCommand): void {
    if (this.first > 0) this.commands[--this.first] = command
    else this.commands.unshift(command)
  }

  /**
   * Takes out of the waiting updates the properties that the new list sets again. What stands behind a change of the
   * element tree, here or in the new list, is left alone; when such a change waits, only the list's first update counts.
   */
  purge(incoming: readonly ClientCommand[]): void {
    if (this.length === 0) return
    const change = this.commands.findIndex((command, at) => at >= this.first && isTreeChange(command))
    let updates: Map<string, number[]> | undefined
    let emptied = false
    for (const command of incoming) {
      if (isTreeChange(command)) break
      if (command.id !== 'updateElement' || !command.obj) continue
      updates ??= this.updatesByTarget(change < 0 ? this.commands.length : change)
      for (const at of updates.get(command.obj) ?? []) {
        this.commands[at] = withoutProperties(this.commands[at]!, command.cnt)
        emptied ||= isEmptyUpdate(this.commands[at])
      }
      if (change >= 0) break
    }
    if (emptied) this.dropEmptyUpdates()
  }

  /** Where the updates that may lose properties stand, for each element. */
  private updatesByTarget(end: number): Map<string, number[]> {
    const updates = new Map<string, number[]>()
    for (let at = this.first; at < end; at++) {
      const { id, obj, cnt } = this.commands[at]!
      // An update with `clid` tells one renderer to keep its own edit; it must arrive whole.
      if (id !== 'updateElement' || !obj || !isRecord(cnt) || cnt.clid) continue
      const known = updates.get(obj)
      if (known) known.push(at)
      else updates.set(obj, [at])
    }
    return updates
  }

  private dropEmptyUpdates(): void {
    this.commands = this.commands.slice(this.first).filter((command) => !isEmptyUpdate(command))
    this.first = 0
  }
}

function isTreeChange(command: ClientCommand): boolean {
  return command.id === 'insertBefore' || command.id === 'removeChild'
}

function isEmptyUpdate(command: ClientCommand): boolean {
  return command.id === 'updateElement' && isRecord(command.cnt) && Object.keys(command.cnt).length === 0
}

/** The sender may still hold the record, so the command gets a new one. */
function withoutProperties(command: ClientCommand, newer: unknown): ClientCommand {
  if (!isRecord(newer) || !isRecord(command.cnt)) return command
  // "data" carries changes to a list's rows, which add up instead of replacing each other.
  const left = Object.entries(command.cnt).filter(([name]) => name === 'data' || !Object.hasOwn(newer, name))
  return { ...command, cnt: Object.fromEntries(left) }
}
