// Wraps a published component: it is made when its node first has a size, gets the changes of a turn together, and is
// made anew where a setting can't change while it runs.

import { nextTurn } from '../../../common/turns'

export interface ComponentKind<Component, Settings extends object> {
  create(node: HTMLElement, settings: Settings): Component
  destroy(component: Component): void
  /** Settings that the running component takes over. Any other makes a new one. */
  readonly live: { readonly [Name in keyof Settings]?: (component: Component, value: Settings[Name]) => void }
}

export class WrappedComponent<Component, Settings extends object> {
  current: Component | undefined
  private changes: Partial<Settings> = {}
  private isWaiting = false
  private readonly sizes = new ResizeObserver(() => this.apply())

  constructor(
    private readonly node: HTMLElement,
    private readonly kind: ComponentKind<Component, Settings>,
    private readonly settings: Settings,
  ) {
    this.sizes.observe(node)
  }

  set(changes: Partial<Settings>): void {
    Object.assign(this.changes, changes)
    if (this.isWaiting) return
    this.isWaiting = true
    nextTurn(() => {
      this.isWaiting = false
      this.apply()
    })
  }

  close(): void {
    this.sizes.disconnect()
    if (this.current !== undefined) this.kind.destroy(this.current)
    this.current = undefined
  }

  private apply(): void {
    if (this.isWaiting || !this.node.isConnected || this.node.offsetWidth === 0) return
    const names = Object.keys(this.changes) as (keyof Settings)[]
    const changes = this.changes
    this.changes = {}
    Object.assign(this.settings, changes)
    const { current, kind, settings } = this
    if (current === undefined) this.current = kind.create(this.node, settings)
    else if (names.every((name) => kind.live[name]))
      for (const name of names) kind.live[name]?.(current, settings[name])
    else {
      kind.destroy(current)
      this.current = kind.create(this.node, settings)
    }
  }
}
