// A button with a label, an icon or both.

import { plainText } from '../../../common/texts'
import { declareProperties, Element } from '../../widget'
import type { PropertySet, PropertyTable, SavedEvent } from '../../widget'
import { Button } from '../base/button'
import { setCommandKey } from '../base/commandKey'
import { setWords } from '../kit/classWords'
import { setIcon } from '../kit/icons'
import { makePressable } from '../kit/press'

/** The properties on which the button's class words depend. */
interface Look {
  className?: string
  color?: string
  size?: string
  fab?: string
  fabAlignment?: string
  iconPosition?: string
  outline?: boolean
  clear?: boolean
  round?: boolean
  block?: boolean
  full?: boolean
}

/**
 * The check on this list rejects a name that Look lacks, but not a key of Look that is left out
 * here. A key added to Look needs its name here too, or it gets no setter.
 */
const LOOK = [
  'className',
  'color',
  'size',
  'fab',
  'fabAlignment',
  'iconPosition',
  'outline',
  'clear',
  'round',
  'block',
  'full',
] as const satisfies (keyof Look)[]

/**
 * Each name in LOOK gets a setter that passes on a change with that single key. Null becomes
 * undefined, so a property that was taken back adds no class word.
 */
const properties = declareProperties<IonButton>({
  ...Object.fromEntries(
    LOOK.map((name) => [
      name,
      (button: IonButton, value: unknown) => button.setLook({ [name]: value ?? undefined }),
    ]),
  ),
  label: (button, value: unknown) => button.setLabel(plainText(value ?? '')),
  icon: (button, value: unknown) => button.setIcon(plainText(value ?? '')),
  // Only the id is kept. The field is looked up at each tap, so it may be created after the
  // button.
  for: (button, id: string) => (button.fieldToFocus = id),
  cmdKey: setCommandKey,
})

export class IonButton extends Button {
  /** The element that gets the focus when the button is tapped. */
  fieldToFocus: string | undefined
  private readonly look: Look = {}
  private readonly inner = document.createElement('span')
  private readonly label = document.createTextNode('')
  private icon: HTMLElement | undefined

  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    const node = document.createElement('button')
    node.type = 'button'
    this.inner.className = 'button-inner'
    this.inner.append(this.label)
    node.append(this.inner)
    makePressable(node, () => this.focusField())
    return node
  }

  override updateElement(props: PropertySet): void {
    // With the tooltip "Save" and the key "s", the text becomes "Save (S)". This has to happen
    // before the base class gets the properties.
    const { cmdKey, tooltip } = props
    // On a device with keys, the tooltip also names the button's key.
    if (cmdKey && typeof tooltip === 'string' && !this.client.mainFrame.device.isMobile)
      props.tooltip = `${tooltip} (${plainText(cmdKey).toUpperCase()})`
    super.updateElement(props)
    // The words depend on the label and the icon as well as on the look, so they are put together
    // after the setters have run.
    setWords(this, 'widget', this.words())
  }

  /** With the label that the user has seen. The application side may have changed it meanwhile. */
  override saveEvent(event: Event): SavedEvent | Event {
    const saved = super.saveEvent(event)
    return saved instanceof Event ? saved : { ...saved, label: this.label.data }
  }

  setLook(change: Look): void {
    Object.assign(this.look, change)
    // The test is for the key, not its value: going from "only" back to undefined must put the
    // label in again.
    if ('iconPosition' in change) this.arrange()
  }

  setLabel(text: string): void {
    this.label.data = text
  }

  setIcon(name: string): void {
    if (!name) {
      this.icon?.remove()
      this.icon = undefined
      return
    }
    this.icon ??= document.createElement('ion-icon')
    setIcon(this.client, this.icon, name)
    this.arrange()
  }

  private arrange(): void {
    const { iconPosition } = this.look
    const label = iconPosition === 'only' ? [] : [this.label]
    const icon = this.icon ? [this.icon] : []
    // This moves the existing nodes, so the label keeps its text while it is out of the page. Any
    // position but "right" puts the icon first.
    this.inner.replaceChildren(...(iconPosition === 'right' ? [...label, ...icon] : [...icon, ...label]))
  }

  private words(): string {
    // What is left in flags becomes a word "button-" plus its name when set. A new key of Look
    // that isn't a switch must be taken out here.
    const { className, color, size, fab, fabAlignment, iconPosition, ...flags } = this.look
    const parent = 'domObj' in this.parent ? this.parent.domObj.tagName : undefined
    const bar = parent === 'ION-BUTTONS' ? 'bar-' : ''
    const kind = `${flags.clear ? 'clear-' : ''}${flags.outline ? 'outline-' : ''}`
    const place = iconPosition || (this.label.data ? 'left' : 'only')
    // In a bar, a clear button with the color "primary", an icon and a label gets "disable-hover
    // bar-button bar-button-clear-primary button-clear bar-button-icon-left".
    return [
      'disable-hover',
      `${bar}button`,
      `${bar}button-${kind}${color || 'default'}`,
      parent === 'ION-ITEM' && 'item-button',
      ...Object.entries(flags).map(([name, isSet]) => isSet && `button-${name}`),
      size && `button-${size}`,
      fab && `button-fab button-fab-${fab}`,
      fab && fabAlignment && `button-fab-${fabAlignment}`,
      this.icon && `${bar}button-icon-${place}`,
      className,
    ]
      .filter(Boolean)
      .join(' ')
  }

  private focusField(): void {
    // Without an id, or when it belongs to no Element, the tap moves no focus.
    const field = this.fieldToFocus && this.client.eleMap.get(this.fieldToFocus)
    if (field instanceof Element) field.focusAtOnce()
  }
}
