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
