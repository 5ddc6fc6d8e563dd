// Finds places for boxes that float beside an element. It is loaded with the first of them, because the app starts with none.

export { autoPlacement, computePosition, flip, inline, offset, shift } from '@floating-ui/dom'
