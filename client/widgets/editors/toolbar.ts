// The buttons of the text editor, by the names that screens give them.

import type Squire from 'squire-rte'
import { isScriptAddress } from '../../widget'
import { ownWords } from '../kit/ownWords'

/**
 * A button of the bar as data. The editor draws it, asks for whatever "asks" lists and then calls
 * run with the answers by those names. Buttons that ask nothing get an empty object, and a
 * question that wasn't put has no key, so run must cope with missing answers.
 */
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
  // A switch: for bold, text that has the tag "B" gets removeBold(), other text gets bold(). The
  // name therefore has to fit the library's method behind "remove", which the Format type makes
  // the compiler check.
  run: (editor) => (editor.hasFormat(tag) ? editor[`remove${name}`]() : editor[turnOn[name]]()),
})

type Format = 'Bold' | 'Italic' | 'Strikethrough' | 'Subscript' | 'Superscript' | 'Underline'
/**
 * The methods that turn a format on begin with a small letter, so they can't be built from the
 * name as the "remove" ones are. "as const" keeps the exact names, without which the call by name
 * wouldn't type-check.
 */
const turnOn = {
  Bold: 'bold',
  Italic: 'italic',
  Strikethrough: 'strikethrough',
  Subscript: 'subscript',
  Superscript: 'superscript',
  Underline: 'underline',
} as const

/**
 * These have no tag, so the bar doesn't show which alignment is in force.
 */
const align = (label: string, sign: string, side: string): ToolbarButton => ({
  label,
  sign,
  run: (editor) => editor.setTextAlignment(side),
})

/** Their names follow the language of the page, which may change. */
export const buttonsNow = (): Readonly<Record<string, ToolbarButton>> => ({
  undo: { label: ownWords('Annulla', 'Undo'), sign: '↶', run: (editor) => editor.undo() },
  redo: { label: ownWords('Ripeti', 'Redo'), sign: '↷', run: (editor) => editor.redo() },
  strong: format(ownWords('Grassetto', 'Bold'), 'B', 'B', 'Bold'),
  em: format(ownWords('Corsivo', 'Italic'), 'I', 'I', 'Italic'),
  underline: format(ownWords('Sottolineato', 'Underlined'), 'U', 'U', 'Underline'),
  del: format(ownWords('Barrato', 'Struck through'), 'S', 'S', 'Strikethrough'),
  superscript: format(ownWords('Apice', 'Superscript'), 'x²', 'SUP', 'Superscript'),
  subscript: format(ownWords('Pedice', 'Subscript'), 'x₂', 'SUB', 'Subscript'),
  p: { label: ownWords('Paragrafo', 'Paragraph'), sign: '¶', run: (editor) => asBlock(editor, 'div') },
  h1: { label: ownWords('Titolo 1', 'Heading 1'), sign: 'H1', run: (editor) => asBlock(editor, 'h1') },
  h2: { label: ownWords('Titolo 2', 'Heading 2'), sign: 'H2', run: (editor) => asBlock(editor, 'h2') },
  h3: { label: ownWords('Titolo 3', 'Heading 3'), sign: 'H3', run: (editor) => asBlock(editor, 'h3') },
  blockquote: {
    label: ownWords('Citazione', 'Quote'),
    sign: '❝',
    // Not a switch: a second click quotes the text one level deeper.
    run: (editor) => editor.increaseQuoteLevel(),
  },
  link: {
    label: ownWords('Collegamento', 'Link'),
    sign: 'URL',
    asks: ['address'],
    // An empty answer takes the link away, and so does an address that counts as a script;
    // anything else becomes the link of the selection.
    run: (editor, { address = '' }) =>
      address && !isScriptAddress(address) ? editor.makeLink(address) : editor.removeLink(),
  },
  unlink: {
    label: ownWords('Togli collegamento', 'Remove the link'),
    sign: 'URL×',
    run: (editor) => editor.removeLink(),
  },
  insertImage: {
    label: ownWords('Immagine', 'Picture'),
    sign: 'IMG',
    asks: ['address', 'width'],
    // Without an address nothing is inserted. A width of "300" gives { alt: "", width: "300" }; an
    // empty or unasked one adds no attribute, since spreading an empty string or undefined adds
    // nothing.
    run: (editor, { address, width }) => {
      if (address) editor.insertImage(address, { alt: '', ...(width && { width }) })
    },
  },
  justifyLeft: align(ownWords('A sinistra', 'Left'), '⇤', 'left'),
  justifyCenter: align(ownWords('Al centro', 'Centred'), '↔', 'center'),
  justifyRight: align(ownWords('A destra', 'Right'), '⇥', 'right'),
  justifyFull: align(ownWords('Giustificato', 'Justified'), '☰', 'justify'),
  unorderedList: {
    label: ownWords('Elenco', 'List'),
    sign: '•',
    run: (editor) => editor.makeUnorderedList(),
  },
  orderedList: {
    label: ownWords('Elenco numerato', 'Numbered list'),
    sign: '1.',
    run: (editor) => editor.makeOrderedList(),
  },
  horizontalRule: { label: ownWords('Linea', 'Line'), sign: '―', run: (editor) => editor.insertHTML('<hr>') },
  removeformat: {
    label: ownWords('Senza formato', 'Without format'),
    sign: '⌫',
    run: (editor) => editor.removeAllFormatting(),
  },
})

/** What stands in the bar when the screen doesn't say. "viewHTML" shows the source. */
export const USUAL =
  'viewHTML;undo,redo;strong,em,del;link;insertImage;unorderedList,orderedList;removeformat'

/**
 * Changes the kind of the blocks that the selection touches: "<h1>Menu</h1>" with "h2" becomes
 * "<h2>Menu</h2>". Quotes and lists aren't in the selector, so they stay around the blocks inside
 * them.
 */
function asBlock(editor: Squire, tag: string): void {
  editor.modifyBlocks((blocks) => {
    // querySelectorAll gives a fixed list, so blocks can be replaced during the loop without the
    // new ones being visited in turn.
    for (const block of blocks.querySelectorAll('div, p, h1, h2, h3')) {
      const next = document.createElement(tag)
      // Spreading makes an array of the children first; childNodes is live and shrinks as they
      // move.
      next.append(...block.childNodes)
      block.replaceWith(next)
    }
    return blocks
  })
}
