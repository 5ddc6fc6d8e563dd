/*
 * Joins the picker of pickerLibrary to its row in the shared table: load imports the library on
 * demand, and the other entries hand changes, questions and the end of the widget to the Picker.
 */
import { inputWidgets } from '../../../common/widgets/inputs'
import type { PropertiesOf } from '../../../common/widgetTable'
import { asGiven, wrappedWidget } from '../kit/wrappedWidget'
import type { Picker } from './pickerLibrary'

type Row = typeof inputWidgets.ColorPicker
export type PickerSettings = PropertiesOf<Row>

export const ColorPicker = wrappedWidget<Row, Picker, PickerSettings>(inputWidgets.ColorPicker, {
  async load() {
    const { Picker } = await import('./pickerLibrary')
    return (node, settings, element) => new Picker(node, settings, element)
  },
  destroy: (picker) => picker.destroy(),
  live: (picker, changes) => picker.change(changes),
  // The colour last applied, not one still being tried in the panel.
  chosen: (picker) => ({ value: picker.saved }),
  settings: asGiven(inputWidgets.ColorPicker),
  methods: { getColor: (picker, format) => picker.colour(format) },
})
