// The commands that wait to be run, oldest first. Property updates that newer ones make pointless are dropped.

import type { ClientCommand } from '../../common/protocol'
import { isRecord } from '../../common/values'

export class CommandCache {
  private commands: ClientCommand[] = []
  /** The place of the oldest command. Taking a command only raises this number. */
  private first = 0

  get length(): number {
    return this.commands.length - this.first
  }

  /** The oldest command, which stays. */
  get next(): ClientCommand | undefined {
    return this.commands[this.first]
  }

  add(commands: readonly ClientCommand[]): void {
    if (this.length > 0) {
      for (const command of commands) this.commands.push(command)
    } else {
      // The usual case, and faster than adding one by one.
      this.commands = [...commands]
      this.first = 0
    }
  }

  take(): ClientCommand | undefined {
    const command = this.commands[this.first]
    this.first++
    // The list is cut only when half of it has been taken. So taking is cheap, however long the list is.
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
   * Removes properties from waiting updates when the new list sets them again. Updates after a change of the element
   * tree are left alone, here and in the new list. While such a change waits, only the first update of the new list
   * counts.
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

  /** The places of the updates that may lose properties, for each element. */
  private updatesByTarget(end: number): Map<string, number[]> {
    const updates = new Map<string, number[]>()
    for (let at = this.first; at < end; at++) {
      const { id, obj, cnt } = this.commands[at]!
      // Updates that name an edit are also for the renderer that has made it, and must stay complete.
      if (id !== 'updateElement' || !obj || !isRecord(cnt) || cnt.clid || cnt.replaced) continue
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

/** The sender may still use the record, so the command gets a new one. */
function withoutProperties(command: ClientCommand, newer: unknown): ClientCommand {
  if (!isRecord(newer) || !isRecord(command.cnt)) return command
  const left = Object.entries(command.cnt).flatMap(([name, value]) => {
    // "data" holds changes to the rows of a list. Each of them is needed.
    if (name === 'data' || !Object.hasOwn(newer, name)) return [[name, value]]
    return name === 'style' ? withoutStyles(value, newer.style) : []
  })
  return { ...command, cnt: Object.fromEntries(left) as object }
}

/** A record has only the styles that have changed, so those that the newer one lacks are still needed. */
function withoutStyles(styles: unknown, newer: unknown): [name: string, value: object][] {
  if (!isRecord(styles) || !isRecord(newer)) return []
  const left = Object.entries(styles).filter(([name]) => !Object.hasOwn(newer, name))
  return left.length > 0 ? [['style', Object.fromEntries(left)]] : []
}
