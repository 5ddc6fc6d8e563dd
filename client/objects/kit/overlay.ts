// What opens over the app and waits for the user: it covers the rest, keeps the focus, and is dismissed by its backdrop,
// by Escape and by the way back. Afterwards the focus is where it was.

import type { Client } from '../../widget'
import { backRoadOf } from './back'

export interface OverlayOptions {
  /** The part that is read out and holds the focus. */
  readonly box: HTMLElement
  readonly role?: 'dialog' | 'alertdialog' | 'menu' | 'status'
  /** What it is about, for those who don't see it, and what it says besides. */
  readonly label?: string | undefined
  readonly description?: string | undefined
  /** The question that the application side asked, by which it can take it back. */
  readonly cbId?: unknown
  /** The application side counts it among its screens: a step back reaches it by that road. */
  readonly isScreen?: boolean
  /** The user goes without an answer. Without it, nothing but the app ends the overlay. */
  readonly dismiss?: (event?: Event) => void
  /** Where a step back means something else than the backdrop. */
  readonly goBack?: () => void
}

const openOverlays = new WeakMap<Client, Overlay[]>()
/** Nodes of those that are on their way out. */
const ended = new WeakSet<Node>()

/** Those still open, in the order in which they opened. */
export function overlaysOf(client: Client): readonly Overlay[] {
  return openOverlays.get(client) ?? []
}

export class Overlay {
  readonly backdrop = document.createElement('ion-backdrop')
  private readonly focusedBefore = document.activeElement
  private readonly listening = new AbortController()
  private stopTaking: (() => void) | undefined

  /** Puts it into the page. `node` is its outermost node, which gets the backdrop as its first child. */
  constructor(
    private readonly client: Client,
    readonly node: HTMLElement,
    readonly options: OverlayOptions,
  ) {
    const { box, role = 'dialog', label, description, dismiss, goBack = dismiss, isScreen } = options
    node.prepend(this.backdrop)
    box.setAttribute('role', role)
    box.tabIndex = -1
    if (role !== 'status') box.setAttribute('aria-modal', 'true')
    if (label) box.ariaLabel = label
    if (description) box.setAttribute('aria-description', description)
    client.root.append(node)
    setOverlays(client, [...overlaysOf(client), this])
    this.listen(dismiss)
    if (goBack && !isScreen) this.takeBack(goBack)
    box.focus({ preventScroll: true })
  }

  /** From now on it takes no more taps, keys or steps back. True for the first call. */
  end(): boolean {
    const open = overlaysOf(this.client)
    if (!open.includes(this)) return false
    this.stopTaking?.()
    this.listening.abort()
    ended.add(this.node)
    this.node.inert = true
    setOverlays(
      this.client,
      open.filter((overlay) => overlay !== this),
    )
    // Unless the user is elsewhere by now.
    const { activeElement } = document
    const isFree = !activeElement || activeElement === document.body || this.node.contains(activeElement)
    if (isFree && this.focusedBefore instanceof HTMLElement) this.focusedBefore.focus({ preventScroll: true })
    return true
  }

  private takeBack(goBack: () => void): void {
    const road = backRoadOf(this.client)
    road.addStep({ state: 'popup' })
    this.stopTaking = road.take(goBack)
  }

  private listen(dismiss: (event?: Event) => void = () => undefined): void {
    const { isScreen, box } = this.options
    this.backdrop.addEventListener('click', dismiss)
    // The app's own keys work in its screens, and go before this one.
    const onScreenKey = (event: KeyboardEvent): void => {
      if (event.key === 'Escape' && !event.defaultPrevented && this.isTop()) dismiss(event)
    }
    // Over a question or a cover they rest, wherever the focus is.
    const onKey = (event: KeyboardEvent): void => {
      if (!this.isTop()) return
      if (event.key === 'Escape') dismiss(event)
      else if (event.target instanceof Node && this.node.contains(event.target)) return
      else box.focus({ preventScroll: true })
      event.stopPropagation()
    }
    const { signal } = this.listening
    if (isScreen) window.addEventListener('keydown', onScreenKey, { signal })
    else {
      window.addEventListener('keydown', onKey, { signal, capture: true })
      this.node.addEventListener('keydown', (event) => event.stopPropagation())
    }
  }

  private isTop(): boolean {
    return overlaysOf(this.client).at(-1) === this
  }
}

/** Whatever lies below the topmost overlay can neither be pressed nor take the focus. */
function setOverlays(client: Client, overlays: Overlay[]): void {
  openOverlays.set(client, overlays)
  const top = overlays.at(-1)?.node
  let isBelow = top !== undefined
  for (const node of client.root.children) {
    if (node === top) isBelow = false
    if (node instanceof HTMLElement && !ended.has(node)) node.inert = isBelow
  }
}
