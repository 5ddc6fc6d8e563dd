/*
 * Joins the slider of sliderLibrary to its row in the shared table: load imports the library on
 * demand, settings turns properties into SliderSettings, and live hands later changes to the
 * standing slider.
 */
import { inputWidgets } from '../../../common/widgets/inputs'
import type { SliderValue } from '../../../common/widgets/inputs'
import { givenRecord } from '../kit/givenRecord'
import { wrappedWidget } from '../kit/wrappedWidget'
import type { Slider, SliderSettings } from './sliderLibrary'

export const NoUiSlider = wrappedWidget<typeof inputWidgets.NoUiSlider, Slider, SliderSettings>(
  inputWidgets.NoUiSlider,
  {
    async load() {
      const { Slider } = await import('./sliderLibrary')
      return (node, settings, element) => new Slider(node, settings, element)
    },
    destroy: (slider) => slider.destroy(),
    live: (slider, changes) => slider.change(changes),
    settings: {
      // Options can come as JSON text, but the library needs a record.
      options: (options) => ({ options: givenRecord(options) }),
      value: (value) => ({ value: value as SliderValue }),
      disabled: (disabled) => ({ disabled }),
    },
    methods: { setValue: (slider, value) => slider.set(value), getValue: (slider) => slider.get() },
  },
)
