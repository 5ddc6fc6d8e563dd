// All steps back take one way. The browser's button, the device's and the page's own all go back in the page's history.
// The topmost open thing takes the step. If nothing is open, the widget that turns the pages does.

import type { Client } from '../../widget'

export interface HistoryEntry {
  url?: string
  title?: string
  /** Replaces the last entry. */
  replace?: boolean
  [field: string]: unknown
}

/** The entry's field for its number. Apps have names of their own there, like "step". */
const NUMBER = 'backRoadStep'

export class BackRoad {
  /** Takes the steps that nothing else takes. */
  turnPage: ((event: PopStateEvent) => void) | undefined
  /** The app has added a step since the last tap. It leads back from the screen that opens next. */
  hasNewStep = false
  /** Entries are numbered, since the browser's way forward tells the same event. */
  private step = stepOf(history.state)
  private readonly takers: (() => void)[] = []

  constructor() {
    window.addEventListener('popstate', (event) => this.onStep(event), true)
    // Browsers skip entries that were made before the user has touched the page. This one is made with the first touch.
    // Without it, the first screen wouldn't hear of the step that leaves the app.
    const addFirst = (): void => {
      if (!this.turnPage) return
      window.removeEventListener('click', addFirst, true)
      this.addStep()
    }
    window.addEventListener('click', addFirst, true)
    window.addEventListener('click', () => (this.hasNewStep = false), true)
  }

  /** Adds one step that the user can go back. */
  addStep(entry: HistoryEntry = {}): void {
    const { url, title, replace } = entry
    if (!replace) this.step++
    // The step back brings the app all that it has given here.
    const state = { ...entry, [NUMBER]: this.step }
    if (replace) history.replaceState(state, '', url)
    else history.pushState(state, '', url)
    if (title) document.title = title
  }

  /** A screen opens. Whether the new step leads back from it. */
  takeNewStep(): boolean {
    const { hasNewStep } = this
    this.hasNewStep = false
    return hasNewStep
  }

  /** The next step back calls `take`, unless an earlier caller still waits for it. Gives a function that ends this. */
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
    // Otherwise somebody else would take the step, too, or end the app because the first entry was reached.
    event.stopImmediatePropagation()
    if (isForward) return
    // What somebody has typed is there before its screen goes, as after a tap on a button.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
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
  return (state as { [NUMBER]?: number } | null)?.[NUMBER] ?? 0
}
