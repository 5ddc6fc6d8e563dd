// Fields that published components draw.

import '../kit/shared'
import { inputWidgets } from '../../../common/widgets/inputs'
import type { Client } from '../../widget'
import { addSheet } from '../../browser/sheet'
import { registerRows } from '../kit/tableWidgets'
import { ColorPicker } from './colorPicker'
import css from './inputs.scss?inline'
import { NoUiSlider } from './slider'
import { ClockPicker, Switch } from './fields'

/**
 * The keys must be the names of rows in inputWidgets. The picker and the slider register just
 * their wrappers here; their libraries add sheets of their own when they are loaded.
 */
export function installInputs(client: Client): void {
  addSheet(css)
  registerRows(client, inputWidgets, { ClockPicker, ColorPicker, NoUiSlider, Switch })
}
