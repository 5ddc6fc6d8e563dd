// Finds the place of a dialog next to an element, and where its whisker points. All measures are pixels from the corner
// of the node that holds the dialog.

import { OPPOSITE, SIDES } from '../../browser/beside'
import type { Side } from '../../browser/beside'
import type { Box } from '../../element/nodes'

export interface Size {
  width: number
  height: number
}

/** The measures that a placement needs. */
export interface Surroundings {
  /** The element's box, once within the scrolled content and once on the screen. */
  reference: Box
  shown: Box
  dialog: Size
  area: Size
  windowHeight: number
  /** Room for the whisker, and further distance that the dialog wants. */
  whisker: number
  offset: number
}

export interface Placement {
  top: number
  left: number
  /** The side of the dialog that faces the element. */
  wSide: Side
}

/** The place on the wanted side, or else on the opposite one. Nothing when there is no room on either. */
export function calculatePopupRelativeCoord(side: string, around: Surroundings): Placement | undefined {
  const asked = SIDES.find((known) => known === side)
  return asked && (POPUPS[asked](around) ?? POPUPS[OPPOSITE[asked]](around))
}

const POPUPS: Record<Side, (around: Surroundings) => Placement | undefined> = {
  top: popupTop,
  right: popupRight,
  bottom: popupBottom,
  left: popupLeft,
}

function popupBottom(around: Surroundings): Placement | undefined {
  const { reference, shown, dialog, whisker, offset, windowHeight } = around
  if (shown.bottom + whisker + dialog.height > windowHeight) return undefined
  return { top: reference.bottom + whisker + offset, left: centredLeft(around), wSide: 'top' }
}

function popupTop(around: Surroundings): Placement | undefined {
  const { reference, dialog, whisker, offset } = around
  const top = reference.top - dialog.height - whisker - offset
  return top < 0 ? undefined : { top, left: centredLeft(around), wSide: 'bottom' }
}

function popupRight(around: Surroundings): Placement | undefined {
  const { reference, shown, dialog, area, whisker, offset } = around
  if (shown.right + whisker + dialog.width > area.width) return undefined
  return { top: centredTop(around, 0), left: reference.right + whisker + offset, wSide: 'left' }
}

function popupLeft(around: Surroundings): Placement | undefined {
  const { reference, dialog, whisker, offset } = around
  const left = reference.left - dialog.width - whisker - offset
  return left < 0 ? undefined : { top: centredTop(around, reference.top), left, wSide: 'right' }
}

function centredLeft({ reference, dialog, area }: Surroundings): number {
  const left = (reference.left + reference.right - dialog.width) / 2
  if (left < 0) return 0
  return left + dialog.width > area.width ? reference.right - dialog.width : left
}

/** `least`: the place to use when the centred one would be above the area. */
function centredTop({ reference, dialog, area }: Surroundings, least: number): number {
  const top = (reference.top + reference.bottom - dialog.height) / 2
  if (top < 0) return least
  return top + dialog.height > area.height ? reference.bottom - dialog.height : top
}
