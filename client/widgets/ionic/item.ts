// One row of a list: an ordinary one, a button, a header or a divider. It puts each child where the style sheet expects
// it. Text and fields stand in the middle, all others before or after them.

import { mobileWidgets } from '../../../common/widgetTable'
import { declareProperties, elementProperties, holdsControls } from '../../widget'
import type { ElementDescription, InsertEntry, PropertyTable, TreeNode } from '../../widget'
import { Container } from '../base/container'
import { create } from '../kit/create'
import { nameFields, removeMarks } from '../kit/itemPart'
import { placeInOrder, siblingsBefore } from '../kit/order'
import { makePressable } from '../kit/press'
import { rowNode, rowProperties } from '../kit/tableWidgets'

const FIELDS = 'ion-input, ion-textarea, ion-select, ion-datetime, ion-range'
const INPUTS =
  'ion-input, ion-textarea, ion-select, ion-datetime, ion-toggle, ion-radio, ion-checkbox, .switch-row'
const SIDES = '[item-left], [item-right]'
const HEADINGS = 'ion-list-header, ion-item-divider'
/** Markup within a text. Authors may have given other elements a place of their own in the row. */
const PHRASES = 'a, b, br, code, em, i, mark, s, small, strong, sub, sup, u'

const properties = declareProperties<IonItem>({
  ...rowProperties(mobileWidgets.IonItem),
  innerHTML: (item, html: never, props) => {
    elementProperties.get('innerHTML')!(item, html, props)
    joinText(item.textNode)
  },
  // Only read when the item is built.
  inner: () => undefined,
  wrapper: () => undefined,
})

export class IonItem extends Container {
  /** Contains everything except what stands before the text. */
  private inner!: HTMLElement
  /** Contains the text and the fields. */
  private middle!: HTMLElement

  override get properties(): PropertyTable {
    return properties
  }

  override get textNode(): HTMLElement {
    return this.middle
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = rowNode(mobileWidgets.IonItem, description)
    this.inner = description.inner === false ? node : node.appendChild(create('div', 'item-inner'))
    this.middle =
      description.wrapper === false ? this.inner : this.inner.appendChild(create('div', 'input-wrapper'))
    this.prepare(node)
    return node
  }

  override changeTag(tag: string): void {
    const before = this.domObj
    super.changeTag(tag)
    if (this.domObj !== before) this.prepare(this.domObj)
  }

  override attachEvents(events: readonly string[] = []): void {
    super.attachEvents(events)
    if (events.includes('onClick')) makePressable(this.domObj)
  }

  override appendChildObject(child: TreeNode, node: HTMLElement): void {
    // It stands behind the item.
    if (node.matches('ion-item-options')) return
    if (node.matches(INPUTS) && this.holds(INPUTS, child)) this.domObj.classList.add('item-multiple-inputs')
    if (node.matches(FIELDS)) {
      this.middle.append(node)
      return
    }
    const isRight = this.isRight(child)
    node.toggleAttribute('item-right', isRight)
    node.toggleAttribute('item-left', !isRight)
    const box = this.boxFor(sideOf(child))
    if (box && isRight) box.append(node)
    else if (box) box.insertBefore(node, [...box.childNodes].find((other) => !isLeft(other)) ?? null)
    else if (node.matches('ion-label')) this.middle.append(node)
    else if (isRight || this.inner === this.domObj) this.inner.append(node)
    else this.inner.before(node)
  }

  override onPositionChildObject(position: number): void {
    placeInOrder(
      this,
      position,
      (child, node) => node.matches(SIDES) && node.hasAttribute('item-right') !== this.isRight(child),
    )
  }

  /** The row's text names its fields, also those that were there before it. */
  override insertBefore(entry: InsertEntry): TreeNode | undefined {
    const child = super.insertBefore(entry)
    if (child?.getRootObject()?.matches('ion-label')) nameFields(this)
    return child
  }

  /** The looks that the row has because of a field go with it. A row that leaves with its fields keeps them on its way. */
  override removeChild(content: { id: string; triggerAnimation?: boolean }): void {
    const child = this.elements?.find(({ id }) => id === content.id)
    super.removeChild(content)
    if (!child) return
    removeMarks(this, child)
    if (this.elements!.filter((other) => other.getRootObject()?.matches(INPUTS)).length < 2)
      this.domObj.classList.remove('item-multiple-inputs')
  }

  /**
   * Screen readers don't tell of buttons inside a button. So in a row with buttons of its own, the text is what they press.
   * A field has the focus itself.
   */
  override partForKeys(): HTMLElement | undefined {
    const { domObj, middle } = this
    const parts = [...middle.children]
    if (parts.length === 0 || !holdsControls(domObj)) return domObj
    if (parts.every((part) => part.matches(FIELDS))) return undefined
    return holdsControls(middle) ? domObj : middle
  }

  private isRight(child: TreeNode): boolean {
    const wanted = sideOf(child)
    if (wanted.includes('right') || wanted.includes('left')) return wanted.includes('right')
    return this.holds(`ion-label, ${FIELDS}`, child)
  }

  private boxFor(wanted: string): HTMLElement | undefined {
    if (wanted.includes('outer')) return this.domObj
    if (wanted.includes('inner')) return this.inner
    return wanted.includes('wrapper') ? this.middle : undefined
  }

  private holds(selector: string, next: TreeNode): boolean {
    return siblingsBefore(this, next).some((child) => child.getRootObject()?.matches(selector))
  }

  private prepare(node: HTMLElement): void {
    const isHeading = node.matches(HEADINGS)
    node.classList.toggle('item', !isHeading)
    // Lets people who don't see the list go from heading to heading.
    if (isHeading) node.role = 'heading'
    else if (node.role === 'heading') node.role = null
    if (node instanceof HTMLButtonElement) node.type = 'button'
    if (node instanceof HTMLButtonElement || this.pageHandlers?.includes('onclick')) makePressable(node)
    node.addEventListener('click', () => this.focusField())
  }

  /** A tap beside a field gives the field the focus. */
  private focusField(): void {
    const field = this.middle.querySelector<HTMLElement>('input, textarea')
    if (!document.activeElement?.matches('input, textarea')) field?.focus()
  }
}

/** Makes a text with markup one part of the row. As several parts it would lose the blanks between them. */
function joinText(node: HTMLElement): void {
  const parts = [...node.childNodes]
  const end = parts.findIndex((part) => part instanceof HTMLElement && !part.matches(PHRASES))
  const text = end < 0 ? parts : parts.slice(0, end)
  if (text.length > 1 && text.some((part) => part instanceof Text)) node.prepend(create('span', '', ...text))
}

function isLeft(node: Node): boolean {
  return node instanceof HTMLElement && node.hasAttribute('item-left')
}

function sideOf(child: TreeNode): string {
  return ('itemSide' in child && child.itemSide) || ''
}
