// A colour by its channels, and by its hue in one of two models. All numbers but the transparency are whole: a conversion
// drops what is behind the comma, so a colour that goes there and back may differ by one.

import { plainText } from '../../common/texts'

export type ColourModel = 'HSV' | 'HSL'

const HEX = /^#?(?:[\da-f]{3}|[\da-f]{6})$/i

export class Colour {
  r = 0
  g = 0
  b = 0
  /** From 0, which can't be seen, to 1. */
  a = 1
  /** Degrees below 360. */
  hue = 0
  /** Percent, as all that follow. */
  saturation = 0
  value = 0
  lightness = 0

  constructor(public format: ColourModel = 'HSV') {}

  static rgb(r: number, g: number, b: number, a = 1): Colour {
    return new Colour().setRGBA(r, g, b, a)
  }

  static hsv(hue: number, saturation: number, value: number, a = 1): Colour {
    return new Colour().setHSV(hue, saturation, value).setAlpha(a)
  }

  static hsl(hue: number, saturation: number, lightness: number, a = 1): Colour {
    return new Colour('HSL').setHSL(hue, saturation, lightness).setAlpha(a)
  }

  /** Reads any colour that a style can have. `undefined`: the text is none. */
  static read(text: string): Colour | undefined {
    if (!CSS.supports('color', text)) return undefined
    const canvas = document.createElement('canvas').getContext('2d')!
    canvas.fillStyle = text
    // The canvas gives "#rrggbb" back, "rgba(…)" for what is transparent, and newer kinds of colours as they are.
    const known = plainText(canvas.fillStyle)
    if (known.startsWith('#')) return new Colour().setHexa(known)
    const [r = 0, g = 0, b = 0, a = 1] = known.startsWith('rgb')
      ? (known.match(/[\d.]+/g) ?? []).map(Number)
      : paintedBy(canvas)
    return Colour.rgb(r, g, b, Math.round(a * 100) / 100).updateHSX()
  }

  copy(): Colour {
    return Object.assign(new Colour(), this)
  }

  /** Refuses channels that are none, all together. */
  setRGBA(r: number, g: number, b: number, a?: number): this {
    if (![r, g, b].every((channel) => isWithin(channel, 255))) return this
    Object.assign(this, { r: Math.trunc(r), g: Math.trunc(g), b: Math.trunc(b) })
    return a === undefined ? this : this.setAlpha(a)
  }

  setAlpha(a: number): this {
    if (isWithin(a, 1)) this.a = a
    return this
  }

  setChannel(name: 'r' | 'g' | 'b', value: number): this {
    if (!isWithin(value, 255)) return this
    this[name] = Math.trunc(value)
    return this.updateHSX()
  }

  setHSV(hue: number, saturation: number, value: number): this {
    return Object.assign(this, { hue, saturation, value }).updateRGB('HSV')
  }

  setHSL(hue: number, saturation: number, lightness: number): this {
    return Object.assign(this, { hue, saturation, lightness }).updateRGB('HSL')
  }

  setHue(hue: number): this {
    if (!isWithin(hue, 359)) return this
    this.hue = hue
    return this.updateRGB()
  }

  setSaturation(saturation: number): this {
    if (!isWithin(saturation, 100)) return this
    this.saturation = saturation
    return this.updateRGB()
  }

  setValue(value: number): this {
    if (!isWithin(value, 100)) return this
    this.value = value
    return this.updateRGB('HSV')
  }

  setLightness(lightness: number): this {
    if (!isWithin(lightness, 100)) return this
    this.lightness = lightness
    return this.updateRGB('HSL')
  }

  /** Sets the value or the lightness, whichever the model has. */
  setMeasure(measure: number): this {
    return this.format === 'HSV' ? this.setValue(measure) : this.setLightness(measure)
  }

  /** Three or six digits, with or without "#". */
  setHexa(text: string): this {
    if (!HEX.test(text)) return this
    const digits = text.replace('#', '')
    const parts = digits.match(digits.length === 3 ? /./g : /../g)!
    const [r, g, b] = parts.map((part) => Number.parseInt(part.padStart(2, part), 16))
    return this.setRGBA(r!, g!, b!, 1).updateHSX()
  }

  convertTo(format: ColourModel): this {
    if (format === this.format) return this
    this.format = format
    return this.updateHSX()
  }

  /** The channels follow from the hue and its like. */
  updateRGB(format = this.format): this {
    const [saturation, measure] = [this.saturation / 100, this[measureOf(format)] / 100]
    const strength = saturation * (format === 'HSV' ? measure : 1 - Math.abs(2 * measure - 1))
    const least = measure - (format === 'HSV' ? strength : strength / 2)
    const sixth = this.hue / 60
    const middle = strength * (1 - Math.abs((sixth % 2) - 1))
    const [high, mid, low] = [strength + least, middle + least, least].map((part) => Math.trunc(part * 255))
    const channels = [
      [high, mid, low],
      [mid, high, low],
      [low, high, mid],
      [low, mid, high],
      [mid, low, high],
      [high, low, mid],
    ][Math.floor(sixth)]
    if (channels) this.setRGBA(channels[0]!, channels[1]!, channels[2]!)
    return this
  }

  /** The hue and its like follow from the channels. */
  updateHSX(): this {
    const [r, g, b] = [this.r / 255, this.g / 255, this.b / 255]
    const [max, min] = [Math.max(r, g, b), Math.min(r, g, b)]
    const range = max - min
    const sum = max + min
    let sixth = 0
    if (range > 0 && max === b) sixth = 4 + (r - g) / range
    else if (range > 0 && max === g) sixth = 2 + (b - r) / range
    else if (range > 0) sixth = (g - b) / range
    const hue = Math.trunc(60 * sixth)
    this.hue = hue < 0 ? hue + 360 : Math.abs(hue)
    const most = this.format === 'HSV' ? max : 1 - Math.abs(sum - 1)
    this.saturation = range > 0 ? Math.trunc((100 * range) / most) : 0
    this[measureOf(this.format)] = Math.trunc(100 * (this.format === 'HSV' ? max : sum / 2))
    return this
  }

  /** "#C14242" */
  getHexa(): string {
    const digits = [this.r, this.g, this.b].map((channel) => channel.toString(16).padStart(2, '0'))
    return `#${digits.join('')}`.toUpperCase()
  }

  /** "rgb(193,66,66)", or "rgba(193,66,66,0.5)" */
  getRGBA(): string {
    return this.textOf('rgb', [this.r, this.g, this.b])
  }

  /** "hsl(0,51%,51%)", or "hsla(0,51%,51%,0.5)" */
  getHSLA(): string {
    const { hue, saturation, lightness } = this.copy().convertTo('HSL')
    return this.textOf('hsl', [hue, `${saturation}%`, `${lightness}%`])
  }

  /** The shortest text for a style. */
  getColor(): string {
    return this.a === 1 ? this.getHexa() : this.getRGBA()
  }

  private textOf(name: string, parts: readonly (number | string)[]): string {
    return this.a === 1 ? `${name}(${parts.join(',')})` : `${name}a(${parts.join(',')},${this.a})`
  }
}

/** What the model has beside hue and saturation. */
export const measureOf = (format: ColourModel): 'value' | 'lightness' =>
  format === 'HSV' ? 'value' : 'lightness'

function paintedBy(canvas: CanvasRenderingContext2D): number[] {
  canvas.fillRect(0, 0, 1, 1)
  const [r = 0, g = 0, b = 0, a = 0] = canvas.getImageData(0, 0, 1, 1).data
  return [r, g, b, a / 255]
}

function isWithin(value: number, most: number): boolean {
  return value >= 0 && value <= most
}
