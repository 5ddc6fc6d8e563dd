import { inputWidgets } from '../../../common/widgets/inputs'
import type { PropertiesOf } from '../../../common/widgetTable'
import { wrappedWidget } from '../kit/wrappedWidget'
import type { Wrapping } from '../kit/wrappedWidget'
import type { Picker } from './pickerLibrary'

type Row = typeof inputWidgets.ColorPicker
export type PickerSettings = { -readonly [N in keyof PropertiesOf<Row>]?: PropertiesOf<Row>[N] }

const given = Object.keys(inputWidgets.ColorPicker.properties).map((name) => [
  name,
  (value: unknown) => ({ [name]: value }),
])

export const ColorPicker = wrappedWidget<Row, Picker, PickerSettings>(inputWidgets.ColorPicker, {
  async load() {
    const { Picker } = await import('./pickerLibrary')
    return (node, settings, element) => new Picker(node, settings, element)
  },
  destroy: (picker) => picker.destroy(),
  live: (picker, changes) => picker.change(changes),
  settings: Object.fromEntries(given) as Wrapping<Row, Picker, PickerSettings>['settings'],
  methods: { getColor: (picker, format) => picker.colour(format) },
})
