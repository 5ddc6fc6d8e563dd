// During development, elements know the line of the sources that draws them.

import type { ElementDescription } from './description'
import type { RemElem } from './remElem'

/** Only the build for the development page says so. */
declare const KEEPS_PLACES: boolean | undefined
const isKept = typeof KEEPS_PLACES !== 'undefined' && KEEPS_PLACES

/** Becomes a part of each design. Its stack names the line where that is written. */
export function placeOfDesign(): Pick<ElementDescription, '_place'> | undefined {
  return isKept ? { _place: new Error('') } : undefined
}

/** The element is made, or changed, by this design. */
export function keepPlace({ pid, app }: RemElem, { _place }: ElementDescription): void {
  if (isKept && pid && _place) (app.application.designPlaces ??= new Map()).set(pid, _place)
}
