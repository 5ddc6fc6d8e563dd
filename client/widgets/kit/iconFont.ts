// Icons of a published kit's own font. The page loads it when the first of them is drawn.

import { addSheet } from '../../browser/sheet'

export function addIconFont(family: string, address: string): void {
  addSheet(`@font-face{font-family:"${family}";src:url("${address}") format("woff2");font-display:block}`)
}
