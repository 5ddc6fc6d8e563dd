// A box that opens over the app and waits for the user. It locks everything below, keeps the focus, and closes when the
// user presses the backdrop or Escape or steps back. Afterwards the focus is where it was before.

import { hasOpenMenu } from '../../widget'
import type { Client } from '../../widget'
import { backRoadOf } from './back'
import { ensureLook } from './boxLook'

export interface OverlayOptions {
  /** The part of the overlay that screen readers read and that holds the focus. */
  readonly box: HTMLElement
  readonly role?: 'dialog' | 'alertdialog' | 'menu' | 'status'
  /** The name of the box for people who don't see it, and a further description. */
  readonly label?: string | undefined
  readonly description?: string | undefined
  /** The id of the application side's question. With it the question can be taken back. */
  readonly cbId?: unknown
  /** The box is a screen of the application side. A step back is reported there. */
  readonly isScreen?: boolean
  /** A child node of the root. The overlay takes its place, below everything that has opened since. */
  readonly place?: ChildNode
  /** Called when the user leaves without an answer. Without this function only the app can close the overlay. */
  readonly dismiss?: (event?: Event) => void
  /** Called when the application side takes its question back, where the user may not leave. */
  readonly withdraw?: () => void
  /** Called for a step back, where that means something else than a press on the backdrop. */
  readonly goBack?: () => void
}

const openOverlays = new WeakMap<Client, Overlay[]>()
/** Nodes of overlays that are about to disappear. */
const ended = new WeakSet<Node>()

/** The open overlays in the order in which they have opened. */
export function overlaysOf(client: Client): readonly Overlay[] {
  return openOverlays.get(client) ?? []
}

/** Gives the focus to a node of the page, at the latest when nothing lies over it any more. */
export function focusBelow(client: Client, node: HTMLElement): void {
  const [lowest] = overlaysOf(client)
  if (lowest) lowest.focusedBefore = node
  else node.focus({ preventScroll: true })
}

export class Overlay {
  readonly backdrop = document.createElement('ion-backdrop')
  /** Gets the focus afterwards. */
  focusedBefore = document.activeElement
  private readonly listening = new AbortController()
  private stopTaking: (() => void) | undefined

  /** Adds the overlay to the page. `node`: its outermost node. The backdrop becomes its first child. */
  constructor(
    private readonly client: Client,
    readonly node: HTMLElement,
    readonly options: OverlayOptions,
  ) {
    const { box, role = 'dialog', label, description, dismiss, goBack = dismiss, isScreen, place } = options
    node.prepend(this.backdrop)
    box.setAttribute('role', role)
    box.tabIndex = -1
    if (role !== 'status') {
      box.setAttribute('aria-modal', 'true')
      client.mainFrame.taps.noteSurprise(box)
    }
    if (label) box.ariaLabel = label
    if (description) box.setAttribute('aria-description', description)
    if (place) place.replaceWith(node)
    else client.root.append(node)
    ensureLook(node)
    const overlays = [...overlaysOf(client), this]
    setOverlays(client, place ? overlays.sort(byPlace) : overlays)
    this.listen(dismiss)
    if (goBack && !isScreen) this.takeBack(goBack)
    // A screen doesn't have its name yet.
    if (!isScreen) this.takeFocus()
  }

  /** The application side takes its question back. */
  withdraw(): void {
    const { dismiss, withdraw = dismiss } = this.options
    withdraw?.()
  }

  /** Screen readers then say what the box is called. */
  takeFocus(): void {
    const { box } = this.options
    if (this.isTop() && !box.contains(document.activeElement)) box.focus({ preventScroll: true })
  }

  /** From now on the overlay takes no taps, keys or steps back. True for the first call. */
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
    // The focus only returns if the user hasn't moved it meanwhile.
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
    // Keys of the app work in its own screens, and come before this one.
    const onScreenKey = (event: KeyboardEvent): void => {
      if (event.key === 'Escape' && !event.defaultPrevented && this.isTop()) dismiss(event)
    }
    // Over a question or a cover the app's keys don't work, wherever the focus is.
    const onKey = (event: KeyboardEvent): void => {
      if (!this.isTop()) return
      if (event.key === 'Escape' && hasOpenMenu(this.node)) return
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

function byPlace({ node }: Overlay, other: Overlay): number {
  return node.compareDocumentPosition(other.node) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1
}

/** Nothing below the topmost overlay can be pressed or take the focus. */
function setOverlays(client: Client, overlays: Overlay[]): void {
  openOverlays.set(client, overlays)
  const top = overlays.at(-1)?.node
  let isBelow = top !== undefined
  for (const node of client.root.children) {
    if (node === top) isBelow = false
    if (node instanceof HTMLElement && !ended.has(node)) node.inert = isBelow
  }
}
