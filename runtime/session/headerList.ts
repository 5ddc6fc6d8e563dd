// Entries of the page's head that the app adds and removes at run time: meta tags, links, the page's title.

import type { HeadEntry } from '../../common/screens'
import type { Session } from './session'

/** Every page has these entries already, so they are never sent. */
const DEFAULT_ENTRIES: readonly HeadEntry[] = [
  { headType: 'meta', charset: 'UTF-8' },
  {
    headType: 'meta',
    name: 'viewport',
    content: 'width=device-width, initial-scale=1.0, minimum-scale=1, maximum-scale=1, user-scalable=no',
  },
]

export class HeaderList {
  readonly id = 'header-list-ui'
  private readonly headers = [...DEFAULT_ENTRIES]

  constructor(private readonly app: Session) {
    app.eleMap.set(this.id, this)
  }

  add(entry: HeadEntry): void {
    this.headers.push(entry)
    this.send('add', [entry])
  }

  /** For entries that a page has only once, such as its title: takes the place of the earlier one. */
  set(entry: HeadEntry): void {
    const earlier = this.headers.find(({ headType }) => headType === entry.headType)
    if (earlier && isAlike(earlier, entry)) return
    if (earlier) this.remove(earlier)
    this.add(entry)
  }

  /**
   * Removes the entry, or the first one like it. The page is told even if none is found here, because it may have one.
   */
  remove(entry: HeadEntry): void {
    const same = this.headers.indexOf(entry)
    const at = same < 0 ? this.headers.findIndex((known) => isAlike(known, entry)) : same
    if (at >= 0) this.headers.splice(at, 1)
    this.send('remove', [entry])
  }

  /** Sends the app's entries to a renderer that has joined. */
  refresh(): void {
    this.send(
      'add',
      this.headers.filter((entry) => !DEFAULT_ENTRIES.includes(entry)),
    )
  }

  getList(): readonly HeadEntry[] {
    return this.headers
  }

  private send(operation: 'add' | 'remove', entries: readonly HeadEntry[]): void {
    if (entries.length === 0) return
    this.app.sendCommands(entries.map((entry) => ({ obj: this.id, id: operation, cnt: { ...entry } })))
  }
}

function isAlike(a: HeadEntry, b: HeadEntry): boolean {
  const names = Object.keys(a)
  return (
    names.length === Object.keys(b).length &&
    names.every((name) => Object.hasOwn(b, name) && a[name] === b[name])
  )
}
