// Says which sources have been saved.

import { readdirSync, statSync, watch } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'

/** Editors save in several steps, and switching to another branch changes many files. */
const CALM = 20
/** Other names belong to files that editors only need for a moment. */
const SOURCE = /\.(ts|scss|css|html|json|txt|svg|png|jpg)$/
/** Tests, and walks that they make again. */
const NOT_SERVED = /\.test\.ts$|\/recorded\//

/** The folders from which an app is built. */
export function sourcesOf(app: string): string[] {
  return ['runtime', 'client', 'common', app]
}

/** Gives the files that have changed since it was last asked, or since this call, as soon as there are any. */
export function changesIn(folders: readonly string[]): AsyncGenerator<string[]> {
  const changed = new Set<string>()
  let wake = (): void => undefined
  const add = (path: string): void => {
    if (!SOURCE.test(path) || NOT_SERVED.test(path)) return
    changed.add(path)
    wake()
  }
  // One watcher for a whole tree loses files that an editor replaces.
  const watchFolder = (folder: string): void => {
    watch(folder, (_event, name) => {
      const path = join(folder, name ?? '')
      if (isFolder(path)) watchTree(path).forEach(add)
      else add(path)
    }).on('error', () => undefined)
  }
  const watchTree = (folder: string): string[] => {
    watchFolder(folder)
    const found = readdirSync(folder, { withFileTypes: true })
    return found.flatMap((entry) => {
      const path = join(folder, entry.name)
      return entry.isDirectory() ? watchTree(path) : path
    })
  }
  folders.forEach(watchTree)
  return (async function* () {
    for (;;) {
      if (changed.size === 0) await new Promise<void>((resolve) => (wake = resolve))
      await delay(CALM)
      const files = [...changed]
      changed.clear()
      yield files
    }
  })()
}

function isFolder(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false
}
