// Wraps a published component. Its library is loaded when the node first has a size, so that no screen waits for it, or
// when the application side asks it something.
// The component gets all changes of a turn together. When a setting can't be changed on it, a new one is made.

import { nextTurn } from '../../../common/turns'
import { waitingText } from '../../widget'

/** Milliseconds until the user reads that a library is still to come. */
const PATIENCE = 1000
/** Milliseconds until a library is asked for again that the network has lost. */
const NEXT_TRY = 5000

export interface ComponentKind<Component, Settings extends object> {
  load(): Promise<CreateComponent<Component, Settings>>
  destroy(component: Component): void
  /** Settings that can be changed on the running component. All others need a new one. */
  readonly live: LiveSettings<Component, Settings>
  /** Settings that the user has changed on the component. A new one gets them. */
  chosen?(component: Component): Partial<Settings>
  /** For components that don't notice by themselves that their node has another size. */
  resize?(component: Component): void
  /** Whether its user is just doing what he would lose with a change. Then `goOn` is called afterwards. */
  isBusy?(component: Component, goOn: () => void): boolean
}

/** A function gets all changes together. It gives false when they need a new component. */
export type LiveSettings<Component, Settings> =
  | { readonly [Name in keyof Settings]?: (component: Component, value: Settings[Name]) => void }
  | ((component: Component, changes: Partial<Settings>) => boolean)

export type CreateComponent<Component, Settings> = (node: HTMLElement, settings: Settings) => Component

export class WrappedComponent<Component, Settings extends object> {
  current: Component | undefined
  /** Changes reach the component on the next turn. */
  isWaiting = false
  private isClosed = false
  private isAsked = false
  /** The present settings have been tried, and may have failed. */
  private isTried = false
  private create: CreateComponent<Component, Settings> | undefined
  private isLoading = false
  private readonly notice = document.createTextNode(waitingText())
  private noticeTimer: ReturnType<typeof setTimeout> | undefined
  private changes: Partial<Settings> = {}
  private readonly sizes = new ResizeObserver(() => {
    // In the next frame, since a component that changes its own size now would be told of it again at once.
    requestAnimationFrame(() => {
      if (this.current !== undefined && this.node.offsetWidth > 0) this.kind.resize?.(this.current)
    })
    this.apply()
  })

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

  /** The user has just changed it himself, and the application side will hear of that. */
  forget(name: keyof Settings): void {
    delete this.changes[name]
  }

  /** Somebody wants to know something of the component, so it comes even to a node that nobody has seen. */
  bring(): void {
    this.isAsked = true
    this.apply()
  }

  /** The node may still be seen for a while, until it has left. */
  close(): void {
    this.isClosed = true
    clearTimeout(this.noticeTimer)
    this.sizes.disconnect()
    this.destroy()
  }

  private destroy(): void {
    const { current } = this
    this.current = undefined
    if (current !== undefined) this.kind.destroy(current)
  }

  private apply(): void {
    if (this.isClosed || this.isWaiting || !this.node.isConnected) return
    if (this.node.offsetWidth === 0 && !this.isAsked) return
    const { create, kind, settings } = this
    if (!create) {
      this.load()
      return
    }
    const { changes, current } = this
    if (current !== undefined && kind.isBusy?.(current, () => this.apply())) return
    const names = Object.keys(changes) as (keyof Settings)[]
    this.changes = {}
    Object.assign(settings, changes)
    if (this.isTried && names.length === 0) return
    this.isTried = true
    try {
      if (current !== undefined && changeLive(kind.live, current, changes)) return
      // What the user has chosen since is told already, so it doesn't come again.
      if (current !== undefined) Object.assign(settings, { ...kind.chosen?.(current), ...changes })
      this.destroy()
      this.current = create(this.node, withoutNulls(settings))
    } catch (error) {
      console.error('A widget can not be drawn with its settings:', error)
      // It may react to nothing any more, so the next settings get a new one.
      this.destroy()
    }
  }

  /** If loading fails the node stays as it is until another try brings the library. */
  private load(): void {
    if (this.isLoading) return
    this.isLoading = true
    // Some nodes have something to show without the library.
    if (!this.node.hasChildNodes())
      this.noticeTimer ??= setTimeout(() => this.node.append(this.notice), PATIENCE)
    this.kind
      .load()
      .then((create) => {
        this.create = create
        clearTimeout(this.noticeTimer)
        this.notice.remove()
        return this.apply()
      })
      .catch((error: unknown) => {
        console.error('The library of a widget did not load:', error)
        if (!this.create) setTimeout(() => this.apply(), NEXT_TRY)
      })
      .finally(() => (this.isLoading = false))
  }
}

/** Null takes a setting away. */
export function withoutNulls<Settings extends object>(settings: Settings): Settings {
  return Object.fromEntries(Object.entries(settings).filter(([, value]) => value !== null)) as Settings
}

function changeLive<Component, Settings>(
  live: LiveSettings<Component, Settings>,
  component: Component,
  changes: Partial<Settings>,
): boolean {
  if (typeof live === 'function') return live(component, changes)
  const names = Object.keys(changes) as (keyof Settings)[]
  if (!names.every((name) => live[name])) return false
  for (const name of names) live[name]?.(component, changes[name] as Settings[keyof Settings])
  return true
}
