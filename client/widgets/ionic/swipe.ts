// Options behind a row of a list. The user sees them when he slides the row aside.

import { rareWidgets } from '../../../common/widgetTable'
import { plainText } from '../../../common/texts'
import { nextTurn } from '../../../common/turns'
import { isRecord } from '../../../common/values'
import { declareCommands, declareProperties, Element, elementCommands, hideAround } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { Container } from '../base/container'
import { create } from '../kit/create'
import { setIcon } from '../kit/icons'
import { pictureFor } from '../kit/pictureText'
import { platformOf } from '../kit/platform'
import { makePressable } from '../kit/press'
import { rowProperties } from '../kit/tableWidgets'
import { Sliding } from './sliding'
import { PICTURE, readOptions, wordsOf } from './swipeOptions'
import type { SwipeOption } from './swipeOptions'

/**
 * Builds the strip of buttons behind a row and reports which of them was chosen. All strips of one
 * row share a Sliding, kept in a map by row, which the first strip makes together with the wrapper
 * around row and strips. Properties come in as options, which become buttons, and after a change
 * the shared Sliding is asked to fit the row again. A press finds its option by the place of the
 * button, sends the code if the event was asked for, and closes the row unless autoClose is off.
 */
export type Side = 'left' | 'right'

/**
 * Strips on the left and on the right of a row have to find the same Sliding. The map is weak, so
 * an entry doesn't keep a removed row alive.
 */
const rows = new WeakMap<Element, Sliding>()

const commands = declareCommands<IonSwipe>(['show'], elementCommands)

const properties = declareProperties<IonSwipe>({
  ...rowProperties(rareWidgets.IonSwipe),
  side: (swipe, side: unknown) => swipe.setSide(side === 'left' ? 'left' : 'right'),
  // Whatever isn't false closes, also null, while longPress below needs a real true.
  autoClose: (swipe, isClosing: unknown) => (swipe.autoClose = isClosing !== false),
  longPress: (swipe, isOffered: unknown) => (swipe.longPress = isOffered === true),
  iconPosition: (swipe, place: unknown) => swipe.setIconPosition(plainText(place ?? '')),
  commands: (swipe, options: unknown) => swipe.setOptions(readOptions(options)),
})

export class IonSwipe extends Container {
  side: Side = 'right'
  autoClose = true
  longPress = platformOf(this.client) === 'md'
  options: SwipeOption[] = []
  defaultButton: HTMLElement | undefined
  private iconPosition = ''

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    return create('ion-item-options')
  }

  override build(description: ElementDescription): void {
    super.build(description)
    const sliding = this.sliding()
    // The properties are set in super.build, before this strip is on the list, so the row is
    // fitted once more afterwards.
    sliding?.strips.push(this)
    // The row may have been open before its page was loaded again.
    this.fit()
    // An item that can be pressed is only known as such after its children.
    nextTurn(() => sliding?.makeReachable())
  }

  /** They stand behind the row, so it doesn't place them. */
  override rootNodes(): HTMLElement[] {
    return []
  }

  override attachEvents(events: readonly string[] = []): void {
    // The names are just kept here, and report looks them up before it sends.
    this.asked = new Set(events)
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    const strips = this.sliding()?.strips
    // The strip leaves the shared list first, so that the row is fitted without it.
    strips?.splice(strips.indexOf(this), 1)
    this.fit()
    super.close(firstLevel, triggerAnimation)
  }

  get isUsed(): boolean {
    // A strip whose visibility was never set counts as visible, but one without options isn't
    // used.
    return this.visible !== false && this.options.length > 0
  }

  width(): number {
    // The widths as laid out now: buttons of 80 and 64 pixels give 144, an empty strip gives 0.
    return [...this.domObj.children].reduce((sum, button) => sum + (button as HTMLElement).offsetWidth, 0)
  }

  setSide(side: Side): void {
    this.side = side
    this.domObj.setAttribute('side', side)
  }

  setIconPosition(place: string): void {
    this.iconPosition = place
    this.domObj.toggleAttribute('icon-left', place === 'left')
    // The buttons are built again, because createButton reads the position to decide between label
    // and tooltip.
    this.setOptions(this.options)
  }

  setOptions(options: SwipeOption[]): void {
    this.options = options
    // Cleared before the buttons are made, as createButton sets it again if one of them is the
    // default.
    this.defaultButton = undefined
    this.domObj.replaceChildren(...options.map((option, at) => this.createButton(option, at)))
    this.fit()
  }

  override visibilityChanged(visible: boolean): void {
    super.visibilityChanged(visible)
    this.fit()
  }

  /** An open row stands beside what is behind it now. */
  private fit(): void {
    // Looks in the map and doesn't call sliding(), which would wrap the row.
    if (this.parent instanceof Element) rows.get(this.parent)?.fitOptions()
  }

  /** Opens or closes the item from this side. */
  show(isOpen: boolean): void {
    if (isOpen) this.sliding()?.open(this.side)
    else this.sliding()?.close()
  }

  choose(button: HTMLElement | undefined): void {
    // Works as long as the strip has one child per option in the same order. An unknown button has
    // the index -1, so the code is undefined.
    const { code } = this.options[[...this.domObj.children].indexOf(button as HTMLElement)] ?? {}
    // Just null and undefined count as no code. A 0 is reported, as the text "0".
    this.report(code === undefined || code === null ? undefined : this.valueFor(code))
    if (this.autoClose) this.sliding()?.close()
  }

  /** A button has its value as a text. */
  protected valueFor(code: unknown): unknown {
    return plainText(code)
  }

  /** The row has been opened from this side, or closed. */
  opened(_isOpen: boolean): void {}

  report(code: unknown): void {
    if (this.asked.has('onSwipeSelected')) this.sendEvent('onSwipeSelected', code)
  }

  private createButton(option: SwipeOption, at: number): HTMLElement {
    const { icon, label, style } = option
    const isIconOnly = this.iconPosition === 'only'
    const inner = create('span', 'button-inner')
    // A dot, a slash or a known prefix makes it a picture: "img/a.png" is one, "heart" is the name
    // of an icon, and an empty text adds nothing.
    if (PICTURE.test(icon)) inner.append(pictureFor(this.client, icon))
    else if (icon) {
      const image = create('ion-icon')
      setIcon(this.client, image, icon)
      inner.append(image)
    }
    if (!isIconOnly) inner.append(label)
    const words = [
      'disable-hover button button-icon-left',
      isIconOnly && 'button-icon-only',
      option.isDefault && 'button-expandable',
      ...wordsOf(option),
    ]
    const button = create('button', words.filter(Boolean).join(' '), inner)
    // Without a visible label, the words are still there as a tooltip.
    if (isIconOnly) button.title = label
    // A text without a colon isn't CSS. Its words are among the classes already, through wordsOf.
    if (isRecord(style)) Object.assign(button.style, style)
    else if (typeof style === 'string' && style.includes(':')) button.style.cssText = style
    // The button is looked up by its place at the time of the press.
    makePressable(button, () => this.choose(this.domObj.children[at] as HTMLElement))
    // Asks for the class and not for isDefault, because the word "default" in the style gives the
    // same class.
    if (button.classList.contains('button-expandable')) this.defaultButton = button
    return button
  }

  private sliding(): Sliding | undefined {
    const { parent: row } = this
    if (!(row instanceof Element)) return undefined
    // The row is wrapped once. Later strips find its outerNode and are put into the same wrapper.
    const wrapper = (row.outerNode ??= wrap(row))
    if (this.domObj.parentNode !== wrapper) wrapper.append(this.domObj)
    // Gets a function and not the node, so the row's present node is read whenever it is needed.
    const known = rows.get(row) ?? new Sliding(this.client, wrapper, () => row.domObj)
    rows.set(row, known)
    return known
  }
}

/** Contains the row, and behind it the options. */
function wrap(row: Element): HTMLElement {
  const wrapper = create('ion-item-sliding', 'item-wrapper')
  // The wrapper takes the row's place first. If the row were already inside, it could not be
  // replaced by its own parent.
  row.domObj.replaceWith(wrapper)
  wrapper.append(row.domObj)
  hideAround(row, wrapper)
  return wrapper
}
