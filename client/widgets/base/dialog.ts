// A box that floats over the app: the frame of a popup view, an error message beside its field, the list of a menu. It
// stands in the middle, at given edges, or next to an element.

import type { DialogReference, ViewOptions } from '../../../common/screens'
import { asRecord } from '../../../common/values'
import type { ElementDescription } from '../../element/description'
import { expandNames } from '../../commands/nameExpansion'
import type { DialogElement } from '../../ports'
import { SIDES } from '../../browser/beside'
import type { Side } from '../../browser/beside'
import { findElemPos } from '../../element/nodes'
import type { Box } from '../../element/nodes'
import { Container } from './container'
import { calculatePopupRelativeCoord } from './dialogPlacement'
import type { Placement } from './dialogPlacement'
import { onEachPress } from './presses'
import { calculateWhiskerCoord, drawWhisker, getBorderWidth } from './whisker'
import type { WhiskerCoord } from './whisker'

export interface DialogOptions extends ViewOptions {
  ref?: PlacedReference
}

interface PlacedReference extends DialogReference {
  /** The side of the dialog that faces the element beside it. Known once the dialog has its place. */
  whiskerPosition?: Side
}

const WHISKER_SIZE = 9
const WHISKER_DIFFERENCE = 0.5

export class Dialog extends Container implements DialogElement {
  opt!: DialogOptions
  backgroundDiv!: HTMLElement
  /** The node that placement moves and measures. */
  wrapperObj!: HTMLElement
  private timer: ReturnType<typeof setTimeout> | undefined
  private stopListening: (() => void) | undefined
  /** The node that had the focus before the modal dialog took it. */
  private focusedBefore: globalThis.Element | null = null

  override build(given: ElementDescription): void {
    const description = expandNames(given)
    this.opt = takeOptions(description)
    this.domObj = this.createNode(description)
    this.createFrame()
    this.updateElement(description)
    this.attachEvents(description.events)
    if (this.opt.autoclose)
      this.stopListening = onEachPress(this.pressedNode(), (event) => this.autoClose(event))
    this.createChildren(description)
  }

  /** Puts the box into its backdrop and the backdrop into the page. */
  protected createFrame(): void {
    const { modal, extcls } = this.opt
    this.backgroundDiv = document.createElement('div')
    this.backgroundDiv.className = modal ? 'dialog-ext-modal' : 'dialog-ext'
    if (extcls) this.backgroundDiv.className += ` ${extcls}`
    this.domObj.className = 'dialog-int'
    this.wrapperObj = this.domObj
    this.backgroundDiv.append(this.domObj)
    this.viewNode().append(this.backgroundDiv)
  }

  override getRootObject(): HTMLElement {
    return this.backgroundDiv
  }

  /** The dialog floats, so its parent doesn't place any of its nodes. */
  override rootNodes(): HTMLElement[] {
    return []
  }

  positionElement(): void {
    const { position, timeout, ref } = this.opt
    if (typeof position === 'string') this.stickTo(position)
    else if (position) this.placeAt(position)
    if (timeout) this.timer = setTimeout(() => this.timeOut(), timeout)
    const reference = ref && this.client.eleMap.get(ref.id)
    if (reference && 'domObj' in reference) this.placeBeside(reference.domObj as HTMLElement, ref)
    if (this.opt.modal) this.takeFocus()
  }

  /** Moves the focus into the dialog and locks everything below it. */
  private takeFocus(): void {
    this.focusedBefore = document.activeElement
    shieldBelow(this.viewNode())
    this.domObj.tabIndex = -1
    if (!this.domObj.contains(document.activeElement)) this.domObj.focus({ preventScroll: true })
  }

  /** Draws the whisker of a dialog that has been placed. */
  protected createWhisker(side: Side, reference: Box, size: number): void {
    const style = getComputedStyle(this.wrapperObj)
    const coord = this.calculateWhiskerCoord(side, reference, size)
    this.wrapperObj.after(...drawWhisker(side, style, coord, size, WHISKER_DIFFERENCE))
  }

  protected calculateWhiskerCoord(side: Side, reference: Box, size: number): WhiskerCoord {
    const { wrapperObj } = this
    const placed = {
      position: findElemPos(this.client, wrapperObj, this.backgroundDiv),
      size: { width: wrapperObj.offsetWidth, height: wrapperObj.offsetHeight },
      border: getBorderWidth(getComputedStyle(wrapperObj)),
    }
    return calculateWhiskerCoord(side, reference, placed, size, WHISKER_DIFFERENCE)
  }

  /**
   * The user has pressed somewhere. A press outside the box asks the session to close the view. The session may refuse.
   */
  protected autoClose(event: Event): void {
    const pressed = event.target as globalThis.Element
    // A press on the box itself, between its contents, counts as outside.
    if (this.domObj.contains(pressed.parentNode)) return
    // The press may be in another dialog, such as an error message beside a field of this one.
    const dialog = pressed.closest('.dialog-ext, .dialog-ext-modal')
    if (dialog && dialog !== this.backgroundDiv) return
    this.askToClose()
  }

  private timeOut(): void {
    // The session must close the screen itself. Otherwise it would show it again to the next renderer.
    if (this.view.dialog === this) this.askToClose()
    this.close()
  }

  private askToClose(): void {
    this.client.mainFrame.sendEvents([{ obj: this.view.id, id: 'close', content: {} }])
  }

  override close(): void {
    clearTimeout(this.timer)
    this.stopListening?.()
    super.close()
    this.backgroundDiv.remove()
    if (this.opt.modal) {
      shieldBelow(this.viewNode())
      if (this.focusedBefore instanceof HTMLElement) this.focusedBefore.focus({ preventScroll: true })
    }
    const { view } = this
    if (view.dialog !== this) return
    view.dialog = undefined
    view.close()
  }

  private stickTo(position: string): void {
    for (const side of SIDES)
      if (position.includes(side)) this.wrapperObj.style.setProperty(`margin-${side}`, '0px')
  }

  private placeAt(position: Partial<Record<Side, string>>): void {
    for (const side of SIDES) if (position[side]) this.wrapperObj.style[side] = position[side]
    this.wrapperObj.style.position = 'absolute'
  }

  private placeBeside(node: HTMLElement, ref: PlacedReference): void {
    const whisker = ref.whisker ? ref.whiskerSize || WHISKER_SIZE : 0
    const reference = findElemPos(this.client, node, this.backgroundDiv)
    const placement = this.findPlace(node, reference, whisker, ref)
    if (!placement) {
      delete this.opt.ref
      return
    }
    const { style } = this.wrapperObj
    style.position = 'absolute'
    style.top = `${placement.top}px`
    style.left = `${placement.left}px`
    ref.whiskerPosition = placement.wSide
    if (whisker) this.createWhisker(placement.wSide, reference, whisker)
    if (!this.opt.modal) this.scrollAlong()
  }

  /** From now on the dialog moves with its element when the app is scrolled. */
  private scrollAlong(): void {
    const { style } = this.backgroundDiv
    const shown = this.backgroundDiv.getBoundingClientRect()
    style.position = 'absolute'
    const moved = this.backgroundDiv.getBoundingClientRect()
    style.inset = `${shown.top - moved.top}px auto auto ${shown.left - moved.left}px`
    style.width = `${shown.width}px`
    style.height = `${shown.height}px`
  }

  private findPlace(
    node: HTMLElement,
    reference: Box,
    whisker: number,
    { position = 'bottom', offset = 0 }: DialogReference,
  ): Placement | undefined {
    const { root } = this.client
    return calculatePopupRelativeCoord(position, {
      reference,
      shown: findElemPos(this.client, node),
      dialog: { width: this.wrapperObj.offsetWidth, height: this.wrapperObj.offsetHeight },
      area: { width: root.offsetWidth, height: root.offsetHeight },
      windowHeight: window.innerHeight,
      whisker,
      offset,
    })
  }

  /** The node that presses are watched on. */
  private pressedNode(): HTMLElement {
    return this.opt.modal ? this.backgroundDiv : this.viewNode()
  }

  /** A popup view's node is the box of a dialog. Everything that floats above it belongs to the app's root. */
  private viewNode(): HTMLElement {
    return this.view.parent ? this.view.domObj : this.client.root
  }
}

/** The session may still use the record, and placing the dialog changes it. */
function takeOptions(description: ElementDescription): DialogOptions {
  const options = { ...asRecord(description.options) } as DialogOptions
  delete description.options
  // The box has a class of its own, so the description's isn't used.
  delete description.className
  if (options.ref) options.ref = { ...options.ref }
  return options
}

function shieldBelow(holder: HTMLElement): void {
  const nodes = [...holder.children]
  const top = nodes.findLastIndex((node) => node.classList.contains('dialog-ext-modal'))
  for (const [i, node] of nodes.entries()) (node as HTMLElement).inert = i < top
}
