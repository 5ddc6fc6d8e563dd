// A row of buttons of which one is chosen. The segment has the value of that button.

import { plainText } from '../../../common/texts'
import { nextTurn } from '../../../common/turns'
import { rareWidgets } from '../../../common/widgetTable'
import { declareProperties, Element } from '../../widget'
import type { PropertyTable } from '../../widget'
import { setCommandKey } from '../base/commandKey'
import { Container } from '../base/container'
import { create } from '../kit/create'
import { setIcon } from '../kit/icons'
import { makePressable } from '../kit/press'
import { rowProperties } from '../kit/tableWidgets'

const CHOSEN = 'segment-activated'

/**
 * Entries after the spread replace those of the table with the same name.
 */
const segmentProperties = declareProperties<IonSegment>({
  ...rowProperties(rareWidgets.IonSegment),
  // A value from the application is an echo, in contrast to one that comes through `enter` or a
  // tap.
  value: (segment, value: unknown) => segment.choose(value, true),
  disabled: ({ domObj }, isDisabled: unknown) =>
    Object.assign(domObj, { disabled: isDisabled, ariaDisabled: String(isDisabled === true) }),
})

/**
 * The segment alone holds the choice. Buttons keep no state of their own about it: they are marked
 * by comparing their value with the segment's, either when the choice changes or when a button
 * gets its value.
 */
export class IonSegment extends Container {
  value: unknown

  override get properties(): PropertyTable {
    return segmentProperties
  }

  protected override createNode(): HTMLElement {
    const node = create('ion-segment')
    node.role = 'radiogroup'
    return node
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onChange']
  }

  /**
   * Counts as input of the user, so it is dropped while the segment takes none, and isn't an echo.
   */
  override enter(name: string, value: unknown): void {
    if (name === 'value' && this.takesInput) this.choose(value)
  }

  /** Chooses a button. The application side is told, except for the first choice. `isEcho`: it has set the value itself. */
  choose(value: unknown, isEcho = false): void {
    // Tapping the chosen button again ends here and sends nothing.
    if (value === this.value) return
    // Has to be read now. By the next turn the segment may be in the page, and its first value
    // would be reported as a change.
    const isFirst = !this.domObj.isConnected
    // Set at once, so that a button arriving before the next turn already compares itself with the
    // new value.
    this.value = value
    // The buttons may not exist yet.
    nextTurn(() => {
      // Compares with the current value instead of the argument, so after two choices in one turn
      // the marks follow the later one.
      for (const button of this.getElements(IonSegmentButton)) button.mark(button.value === this.value)
      if (isFirst) return
      this.client.mainFrame.sendEvents([
        this.changeEvent('value', this.value, isEcho),
        ...this.eventIfAsked('onChange'),
      ])
    })
  }
}

const buttonProperties = declareProperties<IonSegmentButton>({
  ...rowProperties(rareWidgets.IonSegmentButton),
  cmdKey: setCommandKey,
  value: (button, value: unknown) => button.takeValue(value),
  // A string given to `replaceChildren` becomes a text node, so markup in a label is shown as it
  // is written.
  label: (button, label: unknown) => button.label.replaceChildren(plainText(label ?? '')),
  icon: (button, icon: unknown) => button.showIcon(plainText(icon ?? '')),
})

export class IonSegmentButton extends Element {
  value: unknown
  /**
   * `createNode` puts this span into the button, so it may only run after the fields have been
   * initialised.
   */
  readonly label = create('span')
  private readonly icon = create('ion-icon')

  override get properties(): PropertyTable {
    return buttonProperties
  }

  protected override createNode(): HTMLElement {
    const node = create('button', 'segment-button disable-hover', this.label)
    node.role = 'radio'
    makePressable(node, () => {
      // Looked up at each tap, since the button may be moved. Whether input is taken is up to the
      // segment, and a button without a segment does nothing.
      const segment = this.segment()
      if (segment?.takesInput) segment.choose(this.value)
    })
    return node
  }

  /** The segment may have chosen this value before the button came. */
  takeValue(value: unknown): void {
    this.value = value
    this.mark(value === this.segment()?.value)
  }

  /**
   * The class is for the eye and `aria-checked` for screen readers, so they must change together.
   */
  mark(isChosen: boolean): void {
    this.domObj.classList.toggle(CHOSEN, isChosen)
    this.domObj.ariaChecked = String(isChosen)
  }

  showIcon(name: string): void {
    setIcon(this.client, this.icon, name)
    // `before` moves a node that is already in place, so another name doesn't lead to a second
    // icon.
    if (name) this.label.before(this.icon)
    else this.icon.remove()
  }

  /**
   * Climbs over other elements in between and stops at the nearest segment.
   */
  private segment(): IonSegment | undefined {
    let at = this.parent
    while (at instanceof Element && !(at instanceof IonSegment)) at = at.parent
    return at instanceof IonSegment ? at : undefined
  }
}
