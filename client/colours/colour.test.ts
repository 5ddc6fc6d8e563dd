/*
 * Checks the arithmetic of `Colour` in both directions, from hue to channels and back, and then
 * the texts it gives for styles. The expected numbers are cut off, not rounded.
 */
import { expect, test } from 'vitest'
import { Colour } from './colour'
import type { ColourModel } from './colour'

const channels = ({ r, g, b }: Colour): number[] => [r, g, b]

// For hue 30 the middle channel is 0.5 * 255 = 127.5, hence 127. Refused input leaves a new colour
// black: hue 360 picks no row of channels, and eight digits don't match.
test.each([
  [Colour.hsv(30, 100, 100), [255, 127, 0]],
  [Colour.hsv(359, 100, 100), [255, 0, 4]],
  [Colour.hsv(200, 50, 50), [63, 106, 127]],
  // No colour has this hue.
  [Colour.hsv(360, 100, 100), [0, 0, 0]],
  [Colour.hsl(120, 100, 25), [0, 127, 0]],
  [Colour.hsl(240, 100, 75), [127, 127, 255]],
  [Colour.hsl(0, 51, 51), [193, 66, 66]],
  [new Colour().setHexa('#abc'), [170, 187, 204]],
  [new Colour().setHexa('#aabbccdd'), [0, 0, 0]],
])('%o has the channels %j', (colour, expected) => {
  expect(channels(colour)).toEqual(expected)
})

// For 255, 0, 1 the hue is cut to -0, which `toEqual` tells from 0, so `updateHSX` must drop the
// sign.
test.each<[ColourModel, number[], number[]]>([
  ['HSV', [255, 128, 128], [0, 49, 100]],
  ['HSL', [255, 128, 128], [0, 100, 75]],
  ['HSV', [255, 0, 1], [0, 100, 100]],
  ['HSV', [10, 20, 30], [210, 66, 11]],
  ['HSL', [193, 66, 66], [0, 50, 50]],
])('in the model %s the channels %j are %j', (model, [r = 0, g = 0, b = 0], expected) => {
  // `setRGBA` leaves the hue alone, and `updateHSX` fills only the measure of its own model.
  const { hue, saturation, value, lightness } = new Colour(model).setRGBA(r, g, b).updateHSX()
  expect([hue, saturation, model === 'HSV' ? value : lightness]).toEqual(expected)
})

test('a transparent colour says so in its texts', () => {
  const red = Colour.rgb(255, 0, 0).updateHSX()
  expect([red.getColor(), red.getRGBA(), red.getHSLA()]).toEqual([
    '#FF0000',
    'rgb(255,0,0)',
    'hsl(0,100%,50%)',
  ])
  red.setAlpha(0.5)
  expect([red.getColor(), red.getHSLA()]).toEqual(['rgba(255,0,0,0.5)', 'hsla(0,100%,50%,0.5)'])
})
