// Chooses a colour: in an area, on two bars, or by numbers.

import { create } from '../widgets/kit/create'
import { Colour, measureOf } from './colour'
import type { ColourModel } from './colour'
import { placeIn, whilePressed } from './pulling'
import type { ColourTopics } from './topics'

/**
 * Builds the controls of a colour picker around one colour that is changed in place. A press on
 * the area or a bar, a changed text field, or a call from outside alters that colour and then goes
 * through `tell`, which redraws the controls and announces the colour under the topic. The table
 * of fields says how each text is made from the colour and how typed text goes back into it.
 */
interface Field {
  readonly label: string
  readonly name: string
  readonly show: (colour: Colour) => number | string
  /** A value that the colour refuses changes nothing. */
  readonly take: (colour: Colour, text: string) => void
}

const measured = (
  name: 'hue' | 'saturation' | 'value' | 'lightness',
  set: 'setHue' | 'setSaturation' | 'setValue' | 'setLightness',
): Field => ({
  label: name[0]!.toUpperCase(),
  name,
  show: (colour) => colour[name],
  // "50 %" gives 50 and "12.7" gives 12. Text without a leading number reaches the setter as NaN.
  take: (colour, text) => colour[set](Number.parseInt(text, 10)),
})

const channel = (name: string, letter: 'r' | 'g' | 'b'): Field => ({
  label: letter.toUpperCase(),
  name,
  show: (colour) => colour[letter],
  take: (colour, text) => colour.setChannel(letter, Number.parseInt(text, 10)),
})

/**
 * The constructor takes the fields apart by position, so a change of order here needs the same
 * change there.
 */
const fields: readonly Field[] = [
  measured('hue', 'setHue'),
  measured('saturation', 'setSaturation'),
  measured('value', 'setValue'),
  measured('lightness', 'setLightness'),
  channel('red', 'r'),
  channel('green', 'g'),
  channel('blue', 'b'),
  {
    label: 'alpha',
    name: 'alpha',
    // 0 and 1 stand without decimals, and a half shows as "0.50".
    show: ({ a }) => (Number.isInteger(a) ? a : a.toFixed(2)),
    take: (colour, text) => colour.setAlpha(hundredths(Number.parseFloat(text))),
  },
  {
    label: 'hexa',
    name: 'hexa',
    show: (colour) => colour.getHexa(),
    take: (colour, text) => colour.setHexa(text),
  },
]

export class ColourPicker {
  /**
   * The object stays the same for the life of the picker. Whoever holds it sees later changes,
   * while hearers of the topic get copies.
   */
  readonly colour: Colour
  private readonly area = create('div', 'picking-area', create('div', 'picker'))
  private readonly hue = create('div', 'hue', create('div', 'slider-picker'))
  private readonly alpha = create('div', 'alpha', create('div', 'alpha-mask', create('div', 'slider-picker')))
  private readonly preview = create('div', 'preview', create('div', 'preview-color'))
  private readonly inputs = new Map<Field, HTMLInputElement>()

  /** The node says in `data-mode` which model the picker begins with. */
  constructor(
    readonly node: HTMLElement,
    private readonly topics: ColourTopics,
    private readonly topic: string,
  ) {
    // Anything but "HSL", even a missing mode, begins with HSV.
    this.colour = new Colour(node.dataset.mode === 'HSL' ? 'HSL' : 'HSV')
    node.classList.add('ui-color-picker')
    node.dataset.topic = topic
    // This also fills `inputs`, which the first `tell` below goes through.
    const [h, s, v, l, r, g, b, alpha, hexa] = fields.map((field) => this.makeField(field))
    const model = create('button', 'switch_mode', 'HSV / HSL')
    model.addEventListener('click', () => this.setModel(this.colour.format === 'HSV' ? 'HSL' : 'HSV'))
    const { area, hue, preview } = this
    node.append(area, hue, h!, s!, v!, l!, this.alpha, r!, g!, b!, preview, model, alpha!, hexa!)

    whilePressed(area, (event) => {
      const [x, y] = placeIn(area, event)
      const { colour } = this
      // The vertical axis is turned round, as places count from above: a quarter from the left and
      // a quarter from the top give a saturation of 25 and a measure of 75.
      const [saturation, measure] = [Math.trunc(100 * x), Math.trunc(100 - 100 * y)]
      if (colour.format === 'HSV') colour.setHSV(colour.hue, saturation, measure)
      else colour.setHSL(colour.hue, saturation, measure)
      this.tell()
    })
    whilePressed(hue, (event) => {
      // The bar ends at 359, since 360 would be the hue of 0 again. `show` divides by the same 359
      // to place the marker.
      this.colour.setHue(Math.trunc(359 * placeIn(hue, event)[0]))
      this.tell()
    })
    whilePressed(this.alpha, (event) => {
      this.colour.setAlpha(hundredths(placeIn(this.alpha, event)[0]))
      this.tell()
    })
    // Registered before the first announcement, so that a hearer can already reach the picker by
    // its topic.
    topics.register(topic, this)
    this.tell()
  }

  setColour(colour: Colour): void {
    // The copy keeps the caller's colour from being converted. The conversion keeps the picker in
    // its own model, whichever one the given colour has.
    Object.assign(this.colour, colour.copy().convertTo(this.colour.format))
    this.tell()
  }

  setModel(model: ColourModel): void {
    this.colour.convertTo(model)
    this.tell()
  }

  /**
   * Hearers run before this returns, so one that sets the colour of the same topic comes straight
   * back here.
   */
  private tell(): void {
    this.show()
    this.topics.announce(this.topic, this.colour)
  }

  private show(): void {
    const { colour, node, preview } = this
    node.dataset.mode = colour.format
    // The field that was just typed in is written too, so refused text gives way to the present
    // value.
    for (const [field, input] of this.inputs) input.value = String(field.show(colour))
    // Places are parts from 0 to 1. `--y` counts from above, so a measure of 75 gives 0.25.
    const looks = {
      '--hue': Colour.hsv(colour.hue, 100, 100).getHexa(),
      '--colour': colour.getHexa(),
      '--x': colour.saturation / 100,
      '--y': 1 - colour[measureOf(colour.format)] / 100,
      '--hue-place': colour.hue / 359,
      '--alpha-place': colour.a,
    }
    for (const [name, value] of Object.entries(looks)) node.style.setProperty(name, String(value))
    preview.querySelector<HTMLElement>('.preview-color')!.style.background = colour.getColor()
  }

  private makeField(field: Field): HTMLElement {
    const input = create('input')
    input.type = 'text'
    input.ariaLabel = field.name
    input.addEventListener('click', () => input.select())
    // The event comes on Enter or on leaving the field, so a half-typed number is not taken.
    input.addEventListener('change', () => {
      field.take(this.colour, input.value.trim())
      this.tell()
    })
    this.inputs.set(field, input)
    const node = create('div', 'input', create('span', 'name', field.label), input)
    node.dataset.topic = field.name
    return node
  }
}

/**
 * `fields` names this before it is declared. That works because its functions run only after the
 * module has been evaluated.
 */
const hundredths = (part: number): number => Math.round(part * 100) / 100
