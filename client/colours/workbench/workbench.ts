// A picker with everything around it: fine steps, the texts of the colour, colours near it, and a board to collect them.

import { create } from '../../widgets/kit/create'
import { Colour, measureOf } from '../colour'
import type { ColourModel } from '../colour'
import { InputSliders } from '../inputSliders'
import { ColourPicker } from '../picker'
import { ColourTopics } from '../topics'
import { Board } from './board'
import { makePalettes } from './palettes'
import { carry, receive } from './sample'

/**
 * Puts the picker and its surroundings together on one set of topics. Buttons, sliders, palettes
 * and board send their changes to the picker by topic, and its announcement brings all of them up
 * to date, so the picker holds the colour that counts. They subscribe before the picker is made,
 * as its constructor already announces. A row ties one slider to one property of the colour.
 */
interface Row {
  readonly name: string
  readonly settings: Readonly<Record<string, string>>
  readonly read: (colour: Colour) => number
  readonly set: (colour: Colour, value: number) => Colour
}

/**
 * One name is enough even for several workbenches, since each makes its own `ColourTopics`.
 */
const TOPIC = 'workbench'
const MODELS: readonly ColourModel[] = ['HSV', 'HSL']
const FIRST = Colour.hsl(0, 51, 51)

export function makeWorkbench(): HTMLElement {
  const topics = new ColourTopics()
  const host = create('div')
  const models = makeModels(topics)
  const texts = makeTexts(topics)
  const sliders = makeSliders(topics)
  const palettes = makePalettes(topics, TOPIC)
  const board = new Board(topics, TOPIC)
  // The picker fills the host with its nodes, so the search below can only come after it.
  const picker = new ColourPicker(host, topics, TOPIC)
  const [preview, area] = ['.preview-color', '.picking-area'].map((words) =>
    host.querySelector<HTMLElement>(words)!,
  )
  // Given as a function, so that a drag takes the colour of the moment it starts.
  carry(preview!, () => picker.colour)
  for (const node of [preview!, area!]) receive(node, (colour) => picker.setColour(colour))
  // Activating sends the sample's white to the picker. The colour set next replaces it and,
  // through the announcement, goes into that sample as well. The other way round the white would
  // win.
  board.activateFirst()
  picker.setColour(FIRST)
  return create('div', 'colour-workbench', models, host, sliders, texts, ...palettes, board.node)
}

function makeModels(topics: ColourTopics): HTMLElement {
  const buttons = MODELS.map((model) => {
    const button = create('button', '', model)
    button.addEventListener('click', () => topics.setModel(TOPIC, model))
    // The state follows the announcement and not the click, so it is also right when the picker's
    // own button changes the model.
    topics.subscribe(TOPIC, ({ format }) => (button.ariaPressed = String(format === model)))
    return button
  })
  return create('div', 'switch', ...buttons)
}

function makeTexts(topics: ColourTopics): HTMLElement {
  const rows = (['RGBA', 'HSLA', 'HEXA'] as const).map((name) => {
    const input = create('input', 'value')
    input.readOnly = true
    const type = create('div', 'type')
    const copy = create('button', 'copy', 'Select')
    // This selects the text but does not put it on the clipboard.
    copy.addEventListener('click', () => input.select())
    topics.subscribe(TOPIC, (colour) => {
      const texts = { RGBA: colour.getRGBA(), HSLA: colour.getHSLA(), HEXA: colour.getHexa() }
      input.value = texts[name]
      // An opaque colour turns "RGBA" into "RGB" and "HSLA" into "HSL", while "HEXA" stays.
      type.textContent = name !== 'HEXA' && colour.a === 1 ? name.slice(0, 3) : name
      input.ariaLabel = type.textContent
    })
    return create('div', 'property', type, input, copy)
  })
  return create('div', 'color-info', ...rows)
}

function makeSliders(topics: ColourTopics): HTMLElement {
  // These sliders have topics of their own, such as "hue", apart from the colour topic.
  const sliders = new InputSliders()
  // Settings left out take the slider's defaults: 0 to 100 in steps of 1. Alpha needs its two
  // decimals, because with none its step of 0.05 would be rounded to 0.
  const rows: readonly Row[] = [
    {
      name: 'hue',
      settings: { max: '359', unit: '°' },
      read: (colour) => colour.hue,
      set: (colour, value) => colour.setHue(value),
    },
    {
      name: 'saturation',
      settings: { unit: '%' },
      read: (colour) => colour.saturation,
      set: (colour, value) => colour.setSaturation(value),
    },
    {
      name: 'brightness',
      settings: { unit: '%' },
      // The model is looked up each time, so the same slider shows value in HSV and lightness in
      // HSL.
      read: (colour) => colour[measureOf(colour.format)],
      set: (colour, value) => colour.setMeasure(value),
    },
    {
      name: 'alpha',
      settings: { max: '1', step: '0.05', precision: '2' },
      read: (colour) => colour.a,
      set: (colour, value) => colour.setAlpha(value),
    },
  ]
  const nodes = rows.map(({ name, settings, read, set }) => {
    const node = sliders.createSlider(name, name, settings)
    // `false` keeps the slider from telling its hearer below. That one would set the colour, which
    // would be announced here again, without end.
    topics.subscribe(TOPIC, (colour) => sliders.setValue(name, read(colour), false))
    sliders.subscribe(name, (value) => {
      // This is a copy, so changing it leaves the picker alone until `setColour` hands it over.
      // There is none as long as no picker is registered.
      const colour = topics.getColour(TOPIC)
      if (colour) topics.setColour(TOPIC, set(colour, value))
    })
    return node
  })
  return create('div', 'sliders', ...nodes)
}
