// Fields that published components draw: colours, times of day, switches and sliders.

import type { Options } from 'nouislider'
import { answers, does, given, told } from '../widgetMembers'
import type { Plain } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

export const COLOUR_FORMATS = ['hexa', 'rgba'] as const

export interface SwitchLook {
  /** Colours of the switch that is on, and off. */
  color?: string
  secondaryColor?: string
  /** Colours of its knob. */
  jackColor?: string
  jackSecondaryColor?: string
  size?: 'small' | 'default' | 'large'
  /** Of the movement: "0.1s". */
  speed?: string
}

export const inputWidgets = {
  ColorPicker: {
    tag: 'div',
    words: 'ui-color-picker',
    reports: { value: 'input' },
    shows: 'value',
    properties: {
      theme: { own: ['monolith', 'classic', 'nano'] },
      /** The full one also has a preview, transparency and a field for the colour's text. */
      type: { own: ['basic', 'full'] },
      /** The panel stands in the page and is always open. */
      inline: { own: 'flag' },
      saveString: { own: 'text' },
      cancelString: { own: 'text' },
      hideButtons: { own: 'flag' },
      disabled: { own: 'flag' },
      value: { own: 'text' },
    },
    events: { onChange: told(), onInput: told() },
    methods: { getColor: answers<string, [format?: (typeof COLOUR_FORMATS)[number] | 'hex']>() },
  },
  ClockPicker: { tag: 'input', isField: true },
  Switch: {
    tag: 'input',
    reports: { checked: 'input', errorText: 'input' },
    shows: 'checked',
    properties: { checked: { own: 'flag' }, options: given<SwitchLook>() },
    events: { onChange: told<object>() },
  },
  NoUiSlider: {
    tag: 'div',
    words: 'range-slider-box',
    reports: { value: 'input' },
    shows: 'value',
    properties: {
      /** Settings of the slider's library, also as JSON. It needs at least `start` and `range`. */
      options: given<Plain<Options> | string>(),
      /** A number, or one for each handle. */
      value: given<number | string | readonly (number | string)[]>(),
      disabled: { own: 'flag' },
    },
    events: {
      /** While the user pulls a handle, ten times a second at most. */
      onUpdate: told<SliderValue>(),
      onChange: told<SliderValue>(),
    },
    methods: { setValue: does<[value: SliderValue]>(), getValue: answers<SliderValue>() },
  },
} as const satisfies WidgetRows

export type SliderValue = number | string | (number | string)[]
