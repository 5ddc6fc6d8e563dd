// Fields that the browser draws well enough: a time of day, and what is on or off.

import { asRecord } from '../../../common/values'
import { inputWidgets } from '../../../common/widgets/inputs'
import type { SwitchLook } from '../../../common/widgets/inputs'
import { declareProperties } from '../../widget'
import type { ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { Input } from '../base/input'
import { rowProperties } from '../kit/tableWidgets'

export class ClockPicker extends Input {
  protected override createNode(): HTMLElement {
    const node = super.createNode({ id: this.id, type: 'time' })
    node.className = 'clock-picker'
    return node
  }

  override build(description: ElementDescription): void {
    // The type comes after the spread, so a type in the description can't replace it.
    super.build({ ...description, type: 'time' })
  }
}

const LOOKS: Readonly<Record<keyof SwitchLook, string>> = {
  color: '--on',
  secondaryColor: '--off',
  jackColor: '--knob-on',
  jackSecondaryColor: '--knob-off',
  size: '--size',
  speed: '--speed',
}
/**
 * Another size finds nothing here, and options then removes the property instead of setting it.
 */
const SIZES: ReadonlyMap<unknown, string> = new Map([
  ['small', '20px'],
  ['large', '40px'],
])

const properties = declareProperties<Switch>({
  ...rowProperties(inputWidgets.Switch),
  // Goes through all of LOOKS each time, so a look that the new options leave out doesn't stay
  // from the earlier ones. With { size: 'large', color: 'red' } --size becomes 40px and --on red,
  // and the other four are removed.
  options({ domObj }, given: unknown) {
    const look = asRecord(given)
    for (const [name, property] of Object.entries(LOOKS)) {
      const value = name === 'size' ? SIZES.get(look.size) : look[name]
      if (typeof value === 'string') domObj.style.setProperty(property, value)
      else domObj.style.removeProperty(property)
    }
  },
})

export class Switch extends Input {
  override get properties(): PropertyTable {
    return properties
  }

  protected override createNode(): HTMLElement {
    const node = super.createNode({ id: this.id, type: 'checkbox' })
    node.className = 'switch-button'
    node.role = 'switch'
    return node
  }

  override build(description: ElementDescription): void {
    super.build({ ...description, type: 'checkbox' })
  }

  override updateElement({ checked, ...props }: PropertySet): void {
    // An update without checked passes no such key, which differs from passing false. A given null
    // does become false, so a row without a value turns the switch off.
    super.updateElement({ ...props, ...(checked !== undefined && { checked: Boolean(checked) }) })
  }
}
