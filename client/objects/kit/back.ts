// The one way back. The browser's button, the device's and the page's own all step the page's history back; what is
// open on top takes the step, one thing at a time, and without any it goes to whoever turns the pages.

import type { Client } from '../../widget'

export interface HistoryEntry {
  url?: string
  title?: string
  /** Takes the place of the last one. */
  replace?: boolean
  [field: string]: unknown
}

export class BackRoad {
  /** Gets what nothing else takes. */
  turnPage: ((event: PopStateEvent) => void) | undefined
  /** Entries are numbered, since the browser's way forward tells the same event. */
  private step = stepOf(history.state)
  private readonly takers: (() => void)[] = []

  constructor() {
    window.addEventListener('popstate', (event) => this.onStep(event), true)
    // Browsers pass over entries that were made before the user touched the page. With one of its own, the first screen
    // hears of the step that would leave the app.
    const addFirst = (): void => {
      if (!this.turnPage) return
      window.removeEventListener('click', addFirst, true)
      this.addStep()
    }
    window.addEventListener('click', addFirst, true)
  }

  /** One more step that the user can go back. */
  addStep({ url, title = '', replace, ...fields }: HistoryEntry = {}): void {
    if (!replace) this.step++
    const entry = { ...fields, title, step: this.step }
    if (replace) history.replaceState(entry, '', url)
    else history.pushState(entry, '', url)
    if (title) document.title = title
  }

  /** The next step back is for `take`, unless somebody who asked earlier is still there. Returns what ends that. */
  take(take: () => void): () => void {
    this.takers.push(take)
    return () => {
      const at = this.takers.indexOf(take)
      if (at >= 0) this.takers.splice(at, 1)
    }
  }

  private onStep(event: PopStateEvent): void {
    const isForward = stepOf(event.state) > this.step
    this.step = stepOf(event.state)
    const take = this.takers[0]
    if (!take && !this.turnPage) return
    // Nobody else may take the same step, nor end the app because the entry was its first.
    event.stopImmediatePropagation()
    if (isForward) return
    if (take) take()
    else this.turnPage?.(event)
  }
}

const roads = new WeakMap<Client, BackRoad>()

export function backRoadOf(client: Client): BackRoad {
  const road = roads.get(client) ?? new BackRoad()
  roads.set(client, road)
  return road
}

function stepOf(state: unknown): number {
  return (state as { step?: number } | null)?.step ?? 0
}
