/*
 * Checks that the app's look reaches the renderer once, goes out again when the theme changes, and
 * uses names that fit the device. The tests change a session directly and compare the commands it
 * sends. `sent()` gives what has gone out since its previous call, so the order of steps matters.
 */
import { expect, test } from 'vitest'
import { openSession } from '../../test/support/session'
import { box, screenOf } from '../view/design'

test('the look is sent once, and again after a change of the theme', async () => {
  const { session, sent } = openSession()
  session.stylePayload = () => ({
    css: 'a { color: $primary; }',
    req: { 'a.css': { type: 'cs', name: 'a' } },
  })
  // The number travels with the theme, but only text entries can replace a `$` name in the style
  // sheet.
  Object.assign(session.theme, { primary: '#AAA', count: 3 })
  session.defineStyle()
  session.defineStyle()
  const [look, viewport, ...more] = await sent()
  expect(look).toMatchObject({
    id: 'loadStyle',
    cnt: {
      css: 'a { color: #aaa; }',
      svg: [],
      req: { 'a.css': { type: 'cs', name: 'a' } },
      theme: { primary: '#AAA', count: 3 },
    },
  })
  expect(viewport).toMatchObject({ obj: 'device-ui', id: 'setViewport' })
  expect(more).toEqual([])

  // Empty entries return early: the theme goes out, the style sheet doesn't.
  session.updateTheme({})
  expect(await sent()).toMatchObject([{ id: 'updateTheme', cnt: { theme: { primary: '#AAA', count: 3 } } }])
  session.updateTheme({ primary: 'red' })
  expect(await sent()).toMatchObject([
    { id: 'updateTheme', cnt: { theme: { primary: 'red' } } },
    { id: 'loadStyle', cnt: { css: 'a { color: red; }' } },
    { id: 'setViewport' },
  ])
})

test('elements that name a colour of the theme follow it', async () => {
  const { session, sent } = openSession()
  session.theme['primary'] = 'blue'
  const sign = { style: { color: '$primary', width: '5px' } }
  const { id } = session.show(class extends screenOf('Sign', { sign: box(sign) }) {}).sign
  await sent()
  session.updateTheme({ primary: 'red' })
  expect(await sent()).toContainEqual({ obj: id, id: 'updateElement', cnt: { style: { color: 'red' } } })
  // A direct write sends nothing. `updateTheme()` without entries then compares element styles
  // with the whole theme, so `$primary` is found and becomes green.
  session.theme['primary'] = 'green'
  session.updateTheme()
  expect(await sent()).toContainEqual({ obj: id, id: 'updateElement', cnt: { style: { color: 'green' } } })
})

test('style names are those of the device, or short ones', () => {
  const { session } = openSession()
  session.device.setProp({ ua: 'safari13' })
  expect(session.findStylePropValue('transform', true)).toBe('-webkit-transform')
  expect(session.findStylePropValue('backgroundColor', true)).toBe('bc')
  expect(session.findStylePropValue('backgroundColor')).toBe('backgroundColor')
  // Only the whole property name is replaced, so `justify-content-x` stays.
  expect(session.customizeStyle('a { justify-content: x; justify-content-x: y }')).toBe(
    'a { -webkit-justify-content: x; justify-content-x: y }',
  )
})
