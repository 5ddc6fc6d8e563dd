// Pieces of which the mails' tables are made. Mail programs know no style sheets worth the name, so every cell carries its
// own style.

import { htmlEscape } from '../../../common/texts'

const CELL = 'padding: 8px 6px; vertical-align: top; text-align: left'
export const NUMBER = `${CELL}; text-align: right`

export function row(...cells: string[]): string {
  return `<tr>${cells.join('')}</tr>`
}

export function cell(columns: number, content: string, style = CELL): string {
  return `<td colspan="${columns}" style="${style}">${content}</td>`
}

/** What people have typed, as markup: nothing of it counts but its line breaks. */
export function typed(text: string | null | undefined): string {
  return (text ?? '')
    .split(/<br\s*\/?>|\r\n|\r|\n/i)
    .map(htmlEscape)
    .join('<br>')
}

const ENTITIES = { '&lt;': '<', '&gt;': '>', '&quot;': '"', '&#39;': "'", '&amp;': '&' } as const

/** What the cart has kept as markup: a customer's words are escaped there, names of options are not. */
export function described(markup: string | null | undefined): string {
  return typed(
    markup?.replace(/&(lt|gt|quot|#39|amp);/g, (entity) => ENTITIES[entity as keyof typeof ENTITIES]),
  )
}
