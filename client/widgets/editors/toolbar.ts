// The buttons of the text editor, by the names that screens give them.

import type Squire from 'squire-rte'
import { isScriptAddress } from '../../widget'

export interface ToolbarButton {
  readonly label: string
  readonly sign: string
  /** The tag around texts that have the button's format. */
  readonly tag?: string
  /** What it asks for first. */
  readonly asks?: readonly ('address' | 'width')[]
  run(editor: Squire, answers: Readonly<Record<string, string>>): void
}

const format = (label: string, sign: string, tag: string, name: Format): ToolbarButton => ({
  label,
  sign,
  tag,
  run: (editor) => (editor.hasFormat(tag) ? editor[`remove${name}`]() : editor[turnOn[name]]()),
})

type Format = 'Bold' | 'Italic' | 'Strikethrough' | 'Subscript' | 'Superscript' | 'Underline'
const turnOn = {
  Bold: 'bold',
  Italic: 'italic',
  Strikethrough: 'strikethrough',
  Subscript: 'subscript',
  Superscript: 'superscript',
  Underline: 'underline',
} as const

const align = (label: string, sign: string, side: string): ToolbarButton => ({
  label,
  sign,
  run: (editor) => editor.setTextAlignment(side),
})

export const BUTTONS: Readonly<Record<string, ToolbarButton>> = {
  undo: { label: 'Annulla', sign: '↶', run: (editor) => editor.undo() },
  redo: { label: 'Ripeti', sign: '↷', run: (editor) => editor.redo() },
  strong: format('Grassetto', 'B', 'B', 'Bold'),
  em: format('Corsivo', 'I', 'I', 'Italic'),
  underline: format('Sottolineato', 'U', 'U', 'Underline'),
  del: format('Barrato', 'S', 'S', 'Strikethrough'),
  superscript: format('Apice', 'x²', 'SUP', 'Superscript'),
  subscript: format('Pedice', 'x₂', 'SUB', 'Subscript'),
  p: { label: 'Paragrafo', sign: '¶', run: (editor) => asBlock(editor, 'div') },
  h1: { label: 'Titolo 1', sign: 'H1', run: (editor) => asBlock(editor, 'h1') },
  h2: { label: 'Titolo 2', sign: 'H2', run: (editor) => asBlock(editor, 'h2') },
  h3: { label: 'Titolo 3', sign: 'H3', run: (editor) => asBlock(editor, 'h3') },
  blockquote: { label: 'Citazione', sign: '❝', run: (editor) => editor.increaseQuoteLevel() },
  link: {
    label: 'Collegamento',
    sign: 'URL',
    asks: ['address'],
    run: (editor, { address = '' }) =>
      address && !isScriptAddress(address) ? editor.makeLink(address) : editor.removeLink(),
  },
  unlink: { label: 'Togli collegamento', sign: 'URL×', run: (editor) => editor.removeLink() },
  insertImage: {
    label: 'Immagine',
    sign: 'IMG',
    asks: ['address', 'width'],
    run: (editor, { address, width }) => {
      if (address) editor.insertImage(address, { alt: '', ...(width && { width }) })
    },
  },
  justifyLeft: align('A sinistra', '⇤', 'left'),
  justifyCenter: align('Al centro', '↔', 'center'),
  justifyRight: align('A destra', '⇥', 'right'),
  justifyFull: align('Giustificato', '☰', 'justify'),
  unorderedList: { label: 'Elenco', sign: '•', run: (editor) => editor.makeUnorderedList() },
  orderedList: { label: 'Elenco numerato', sign: '1.', run: (editor) => editor.makeOrderedList() },
  horizontalRule: { label: 'Linea', sign: '―', run: (editor) => editor.insertHTML('<hr>') },
  removeformat: { label: 'Senza formato', sign: '⌫', run: (editor) => editor.removeAllFormatting() },
}

/** What stands in the bar when the screen doesn't say. "viewHTML" shows the source. */
export const USUAL =
  'viewHTML;undo,redo;strong,em,del;link;insertImage;unorderedList,orderedList;removeformat'

function asBlock(editor: Squire, tag: string): void {
  editor.modifyBlocks((blocks) => {
    for (const block of blocks.querySelectorAll('div, p, h1, h2, h3')) {
      const next = document.createElement(tag)
      next.append(...block.childNodes)
      block.replaceWith(next)
    }
    return blocks
  })
}
