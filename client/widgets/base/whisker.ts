// The small triangle at the edge of a dialog that points at an element. It consists of two nodes. The outer one
// continues the dialog's border. The inner one lies over it, is half a pixel smaller, and continues the background.

import type { Box } from '../../element/nodes'
import { OPPOSITE, SIDES } from '../../browser/beside'
import type { Side } from '../../browser/beside'
import type { Size } from './dialogPlacement'

export type BorderWidths = Record<Side, number>

/** The places of the corners of both nodes. */
export interface WhiskerCoord {
  wExtLeft: number
  wExtTop: number
  wIntLeft: number
  wIntTop: number
}

/** A dialog that has its place. */
export interface PlacedDialog {
  position: Box
  size: Size
  border: BorderWidths
}

export function calculateWhiskerCoord(
  side: Side,
  reference: Box,
  { position, size, border }: PlacedDialog,
  whiskerSize: number,
  difference: number,
): WhiskerCoord {
  const half = (whiskerSize * Math.SQRT2) / 2
  const width = border[side]
  // With another half pixel there would be a gap between whisker and border.
  const outwards = side === 'top' || side === 'left' ? 1 + width : -1 - width
  if (side === 'top' || side === 'bottom') {
    const wExtLeft = (reference.left + reference.right) / 2 - half
    const wExtTop =
      side === 'top' ? position.top - whiskerSize + width : position.top + size.height - width + 1
    return { wExtLeft, wExtTop, wIntLeft: wExtLeft + difference, wIntTop: wExtTop + outwards }
  }
  const wExtTop = (reference.top + reference.bottom) / 2 - half
  const wExtLeft =
    side === 'left' ? position.left - whiskerSize + width : position.left + size.width - width + 1
  return { wExtLeft, wExtTop, wIntLeft: wExtLeft + outwards, wIntTop: wExtTop + difference }
}

export function getBorderWidth(style: CSSStyleDeclaration): BorderWidths {
  const width = (side: Side): number => Number.parseFloat(style.getPropertyValue(`border-${side}-width`)) || 0
  return { top: width('top'), right: width('right'), bottom: width('bottom'), left: width('left') }
}

/** `style`: the dialog's computed style, from which the whisker takes its colours. */
export function drawWhisker(
  side: Side,
  style: CSSStyleDeclaration,
  coord: WhiskerCoord,
  size: number,
  difference: number,
): HTMLElement[] {
  const hasBorder = getBorderWidth(style)[side] > 0
  const borderColour = style.getPropertyValue(`border-${side}-color`)
  return [
    triangle(
      'whisker-ext',
      side,
      size,
      hasBorder ? borderColour : 'transparent',
      coord.wExtLeft,
      coord.wExtTop,
    ),
    triangle('whisker-int', side, size - difference, style.backgroundColor, coord.wIntLeft, coord.wIntTop),
  ]
}

function triangle(
  className: string,
  side: Side,
  size: number,
  colour: string,
  left: number,
  top: number,
): HTMLElement {
  const node = document.createElement('div')
  node.className = className
  node.style.left = `${left}px`
  node.style.top = `${top}px`
  for (const edge of SIDES) node.style.setProperty(`border-${edge}-width`, `${edge === side ? 0 : size}px`)
  node.style.setProperty(`border-${OPPOSITE[side]}-color`, colour)
  return node
}
