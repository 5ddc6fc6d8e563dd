// The ready-made animations. Each makes the segment that is played from a few values of a designer. It measures the
// element on the page, so the element must be shown.

import type { AnimationDefinition, Segment, StateMap } from '../../common/animations'

/** How the element comes into play: it appears, it goes, or it stays. */
export type Occasion = 'enter' | 'leave' | 'stay'

/**
 * Segments are always given in forward order. For playing backwards, `AnimationPlayer` swaps their
 * ends itself.
 */
type Preset = (
  definition: AnimationDefinition,
  occasion: Occasion,
  node: HTMLElement,
) => readonly Segment[] | undefined

/**
 * Written in the same form as the places outside the parent, so that the browser can move evenly
 * from one to the other.
 */
const HERE = 'translate3d(0px, 0px, 0px)'

/**
 * `slideIn` and `slideOut` fix the direction whatever the trigger was. In `translate` the 100px
 * stand before the spread, so a length in the definition wins. "ripple" and "class" are missing
 * because `playTrigger` handles them before it asks for segments.
 */
const PRESETS: ReadonlyMap<string, Preset> = new Map<string, Preset>([
  ['slide', slide],
  ['slideIn', (definition, _occasion, node) => slide(definition, 'enter', node)],
  ['slideOut', (definition, _occasion, node) => slide(definition, 'leave', node)],
  ['translate', (definition, _occasion, node) => slide({ movelength: '100px', ...definition }, 'stay', node)],
  ['fade', fade],
  ['zoom', zoom],
  ['flip', flip],
  ['expand', expand],
  ['recolor', recolor],
  ['change', change],
  ['custom', ({ segments }) => segments],
])

/** Nothing when the definition lacks a value that its type needs, or when the type has no segments. */
export function segmentsOf(
  definition: AnimationDefinition,
  occasion: Occasion,
  node: HTMLElement,
): readonly Segment[] | undefined {
  return PRESETS.get(definition.type)?.(definition, occasion, node)
}

function segment(
  { duration, delay, easing = 'easeTo' }: AnimationDefinition,
  from: StateMap,
  to: StateMap,
): Segment[] {
  // Only undefined values are left out, and the player then uses its own defaults. A duration of 0
  // is kept and means no time at all.
  return [
    { from, to, easing, ...(duration !== undefined && { duration }), ...(delay !== undefined && { delay }) },
  ]
}

/** The values that are used when the definition has none. */
function range(
  { from, to }: AnimationDefinition,
  occasion: Occasion,
  defaults: Readonly<Record<Occasion, readonly [number | string, number | string]>>,
): readonly [number | string, number | string] {
  const [first, last] = defaults[occasion]
  // An element can't enter into nothing, or leave from nothing. Such a value was set by mistake.
  const isMeant = (value: unknown, isZeroOdd: boolean): boolean =>
    value !== undefined && value !== '' && !(isZeroOdd && Number(value) === 0)
  // With the defaults of `fade`, an "enter" from 0.5 to 0 becomes 0.5 to 1, and a "leave" from 0
  // starts at 1. A text with a unit, such as "0px", isn't a number to `Number` and is kept.
  return [isMeant(from, occasion === 'leave') ? from! : first, isMeant(to, occasion === 'enter') ? to! : last]
}

function slide(definition: AnimationDefinition, occasion: Occasion, node: HTMLElement): Segment[] {
  const { from = 'left', movelength, startPosition = '0px' } = definition
  // With a length the occasion plays no part: the element moves from `startPosition` to that
  // length, and `from` only chooses the axis.
  if (movelength) {
    const isVertical = from === 'top' || from === 'bottom'
    const at = (length: string): StateMap => ({
      style_transform: isVertical ? `translate3d(0px, ${length}, 0px)` : `translate3d(${length}, 0px, 0px)`,
    })
    return segment(definition, at(startPosition), at(movelength))
  }
  const outside = { style_transform: outsideParent(node, from) }
  const here = { style_transform: HERE }
  return occasion === 'leave' ? segment(definition, here, outside) : segment(definition, outside, here)
}

/** The place just outside the parent, at that side. */
function outsideParent(node: HTMLElement, side: unknown): string {
  const { transform } = node.style
  // The rectangle includes transforms, so a shift left by an earlier slide would spoil the
  // distance. The old value is back before the browser can paint.
  node.style.transform = 'none'
  const own = node.getBoundingClientRect()
  const around = (node.parentElement ?? document.documentElement).getBoundingClientRect()
  node.style.transform = transform
  switch (side) {
    case 'left':
      // With the parent's left edge at 100 and the element's right edge at 180 this gives -80px,
      // so the element ends exactly where the parent begins.
      return `translate3d(${around.left - own.right}px, 0px, 0px)`
    case 'right':
      return `translate3d(${around.right - own.left}px, 0px, 0px)`
    case 'top':
      return `translate3d(0px, ${around.top - own.bottom}px, 0px)`
    case 'bottom':
      return `translate3d(0px, ${around.bottom - own.top}px, 0px)`
    // For an unknown side both ends of the slide are the same place, and nothing moves.
    default:
      return HERE
  }
}

function fade(definition: AnimationDefinition, occasion: Occasion): Segment[] {
  const [from, to] = range(definition, occasion, { enter: [0, 1], leave: [1, 0], stay: [0, 1] })
  return segment(definition, { style_opacity: from }, { style_opacity: to })
}

function zoom(definition: AnimationDefinition, occasion: Occasion): Segment[] {
  const { axis = 'xy' } = definition
  const [from, to] = range(definition, occasion, { enter: [0, 1], leave: [1, 0], stay: [1, 1.2] })
  const scale = (value: unknown): StateMap => {
    // An axis that isn't named keeps the scale 1: "x" with the value 2 gives scale(2,1).
    const [x, y] = ['x', 'y'].map((name) => (axis.includes(name) ? String(value) : '1'))
    return { style_transform: `scale(${x},${y}) perspective(1px)` }
  }
  return segment(definition, scale(from), scale(to))
}

function flip(definition: AnimationDefinition, occasion: Occasion): Segment[] {
  const { from = 180, to = 180, origin = '50% 50% 0px', rotation } = definition
  const turn = (value: number | string): StateMap => {
    // A number counts as degrees; a text must bring its own unit.
    const angle = typeof value === 'number' ? `${value}deg` : value
    const style_transform = rotation === 'vertical' ? `rotateY(${angle})` : `rotateX(${angle})`
    // Designers write commas between the three lengths.
    return { style_transform, style_transformOrigin: origin.replaceAll(',', ' ') }
  }
  // `from` and `to` count only here. Appearing and leaving always take the half turn between 180
  // and 0 degrees.
  if (occasion === 'stay') return segment(definition, turn(from), turn(to))
  return occasion === 'enter'
    ? segment(definition, turn(180), turn(0))
    : segment(definition, turn(0), turn(180))
}

function expand(definition: AnimationDefinition, occasion: Occasion, node: HTMLElement): Segment[] {
  const size = definition.expanddirection === 'vertical' ? 'height' : 'width'
  const [from, to] = range(definition, occasion, {
    enter: ['0px', '100%'],
    leave: ['100%', '0px'],
    stay: ['100%', '100%'],
  })
  // The computed size is in pixels while the element is shown. A value that isn't a number, such
  // as "auto", counts as 0.
  const whole = Number.parseFloat(getComputedStyle(node)[size]) || 0
  // Percentages are of the element's own size: at 200px, "50%" becomes 100px. Left as a
  // percentage, the style would refer to the containing block instead.
  const measured = (value: number | string): string =>
    String(value).endsWith('%') ? `${(whole * Number.parseFloat(String(value))) / 100}px` : String(value)
  // `stateAfter` takes the names in `from` as the sizes to restore, so only sizes may stand there.
  return segment(definition, { [`style_${size}`]: measured(from) }, { [`style_${size}`]: measured(to) })
}

/** Shows the colour for a moment. */
function recolor(definition: AnimationDefinition, _occasion: Occasion, node: HTMLElement): Segment[] {
  const { color = '#FFFFFF' } = definition
  // Read before the player changes the style, so the animation ends in the colour that the element
  // has now.
  const { backgroundColor } = getComputedStyle(node)
  return segment(definition, { style_backgroundColor: color }, { style_backgroundColor: backgroundColor })
}

function change(definition: AnimationDefinition): Segment[] | undefined {
  const { property, from, to } = definition
  if (!property || !from || !to) return undefined
  // The prefix matters when the player sets a whole state: without it, `setState` would pass the
  // name on as a property of the element.
  return segment(definition, { [`style_${property}`]: from }, { [`style_${property}`]: to })
}
