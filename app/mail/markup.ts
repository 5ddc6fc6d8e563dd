// Makes markup from what people have typed, for mails and screens, and the parts of the tables in mails. Mail programs
// hardly support style sheets, so each cell has its own style.

import type { Translate } from '../../runtime'
import { htmlEscape } from '../../common/texts'

const CELL = 'padding: 8px 6px; vertical-align: top; text-align: left'
export const NUMBER = `${CELL}; text-align: right`

export function row(...cells: string[]): string {
  return `<tr>${cells.join('')}</tr>`
}

export function cell(columns: number, content: string, style = CELL): string {
  return `<td colspan="${columns}" style="${style}">${content}</td>`
}

/** Makes a text that people have typed safe for HTML. Only its line breaks remain. */
export function typed(text: string | null | undefined): string {
  return (text ?? '')
    .split(/<br\s*\/?>|\r\n|\r|\n/i)
    .map(htmlEscape)
    .join('<br>')
}

/** Nothing else may be in such a word: mail programs would make a link of "evil.test?a=@b". */
const ADDRESS = /^[\p{L}\d._+-]+@[\p{L}\d.-]+[,;]?$/u

/**
 * What a customer has typed, for mails to himself, with a space wherever mail programs would make a link ("S. Anna" reads well,
 * too). He may have registered with the address of somebody else, whom no mail of the town must lead to a stranger's site.
 */
export function withoutLinks(text: string | null | undefined): string {
  return (text ?? '').replace(/\S+/g, (word) =>
    ADDRESS.test(word) ? word : word.replace(/(?<=\.)(?=\p{L})|(?<=:)(?=\/\/)/gu, ' '),
  )
}

const ENTITIES = { '&lt;': '<', '&gt;': '>', '&quot;': '"', '&#39;': "'", '&amp;': '&' } as const

/** Makes markup from the cart safe. In it the customer's words are already escaped, but names of options aren't. */
export function described(markup: string | null | undefined): string {
  return typed(unescaped(markup))
}

/** The customer's words in markup from the cart, as he has typed them. */
export function unescaped(markup: string | null | undefined): string {
  return (markup ?? '').replace(
    /&(lt|gt|quot|#39|amp);/g,
    (entity) => ENTITIES[entity as keyof typeof ENTITIES],
  )
}

const QUANTITA = { t: '(qt.@n)' }

/**
 * What stands below the product of a cart's line, or of an order's. Merchants have written its words. Only the quantities of
 * options are ours: they are stored as `describeOptions` writes them, and read in the reader's language.
 */
export function detailsOf(
  {
    DescOpzioni,
    DescBreveProdotto,
  }: { readonly DescOpzioni: string | null; readonly DescBreveProdotto: string | null },
  translate: Translate,
): string {
  const options = described(DescOpzioni).replace(/\(qt\.(\d+)\)/g, (_, n: string) =>
    translate(QUANTITA, { n }),
  )
  return options || typed(DescBreveProdotto)
}
