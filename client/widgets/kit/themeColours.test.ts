/*
 * Checks exact strings, so a change in rounding or output format shows up here.
 */
import { expect, test } from 'vitest'
import { getThemeColor, shadeRGBColor } from './themeColours'

test('a colour moves to white or black', () => {
  expect(shadeRGBColor('#ffc700', 0.3)).toBe('#ffd84d')
  expect(shadeRGBColor('rgb(56, 126, 245)', -0.2)).toBe('rgb(45, 101, 196)')
  // A name holds no three numbers to shade, so it comes back unchanged.
  expect(shadeRGBColor('gold', 0.3)).toBe('gold')
})

test('dark mode takes the colour that the theme names for it, else a lighter one', () => {
  const theme = { primary: '#ffc700', danger: '#d00000', darkDanger: '#ff8080' }
  const colours = (isDark: boolean): unknown[] =>
    ['primary', 'danger', 'vibrant'].map((name) => getThemeColor(theme, name, isDark))
  expect(colours(false)).toEqual(['#ffc700', '#d00000', undefined])
  // The theme lacks "vibrant", so its usual #663399 is lightened: red 102 + round(153 × 0.3) =
  // 148, hex 94.
  expect(colours(true)).toEqual(['#ffd84d', '#ff8080', '#9470b8'])
})
