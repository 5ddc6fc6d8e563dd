// A box of a screen that lies over the page while it is visible. The user can leave it, and the application side hears of
// that, so that it can open it again.

import { declareProperties, onKeyDown } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { create } from './create'
import { Overlay } from './overlay'

export const boxProperties = declareProperties<ScreenBox>({
  visible: (box, isVisible: unknown) => box.show(isVisible !== false),
})

const HEADINGS = 'h1, h2, h3, h4, h5, h6'

export class ScreenBox extends Container {
  readonly frame = create('div')
  private overlay: Overlay | undefined
  private isWanted = true
  private isBuilt = false

  override get properties(): PropertyTable {
    return boxProperties
  }

  /** The box floats, so its parent doesn't place it. */
  override build(description: ElementDescription): void {
    this.domObj = this.createNode(description)
    this.frame.append(this.domObj)
    this.takeProperties(description)
    this.attachEvents(description.events)
    this.createChildren(description)
    // The page doesn't get the keys of what lies over it.
    this.frame.addEventListener('keydown', (event) => onKeyDown(this.client.mainFrame, event, this))
    this.isBuilt = true
    this.show(this.isWanted)
  }

  override getRootObject(): HTMLElement {
    return this.frame
  }

  override rootNodes(): HTMLElement[] {
    return []
  }

  show(isVisible: boolean): void {
    this.isWanted = isVisible
    this.visible = isVisible
    if (!this.isBuilt || isVisible === Boolean(this.overlay)) return
    if (isVisible) this.open()
    else this.hide()
    this.visibilityChanged(isVisible)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    this.hide()
    super.close(firstLevel, triggerAnimation)
  }

  /** The user leaves the box. */
  leave(): void {
    this.show(false)
    this.client.mainFrame.sendEvents([this.changeEvent('visible', false)])
  }

  /** A button that has the key of leaving says what that means. */
  private dismiss(event?: Event): void {
    const button = event?.type === 'keydown' ? this.findElementToActivate('ESC', new Set()) : undefined
    if (button) button.activate()
    else this.leave()
  }

  private open(): void {
    const head = this.domObj.querySelector(`${HEADINGS}, [class*=title], [class*=header]`)
    // A head may hold buttons, too.
    const title = head?.querySelector(HEADINGS) ?? head
    if (title) this.domObj.setAttribute('aria-labelledby', (title.id ||= `${this.id}-title`))
    const layer = create('div', 'screen-box', this.frame)
    layer.setAttribute('kit', this.frame.getAttribute('kit') ?? '')
    this.overlay = new Overlay(this.client, layer, {
      box: this.domObj,
      dismiss: (event) => this.dismiss(event),
    })
  }

  private hide(): void {
    this.overlay?.end()
    this.overlay?.node.remove()
    this.overlay = undefined
  }
}
