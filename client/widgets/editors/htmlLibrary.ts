// The library for formatted texts. It is loaded when the first editor is seen. The bar of buttons is ours.

import '../kit/shared'
import Squire from 'squire-rte'
import { safeHtml } from '../../widget'
import { create } from '../kit/create'
import type { Wrapped } from '../kit/wrappedWidget'
import type { TextSettings } from './html'
import { buttonsNow, USUAL } from './toolbar'
import type { ToolbarButton } from './toolbar'
import { ownWords } from '../kit/ownWords'

/**
 * This name isn't among the buttons of the toolbar module: drawButton finds no kind for it, and
 * its click switches the mode.
 */
const SOURCE = 'viewHTML'
/** The code of an emoji: ":pizza:". */
const EMOJI = /:[a-z][\w+-]*:/
const SEMANTIC: Readonly<Record<string, string>> = { b: 'strong', i: 'em', s: 'del' }
const questionsNow = () => ({
  address: ownWords('Indirizzo', 'Address'),
  width: ownWords('Larghezza', 'Width'),
})

/**
 * Puts a bar, a formatted area and a source field into the node, the latter two shown in turn.
 * Changes by the user pass through onInput, which compares the current HTML with what the app
 * knows and either reports it or remembers it until the focus leaves. Changes by the app pass
 * through change, which brings "known" up to date so that they aren't reported back.
 */
export class TextEditor {
  private readonly bar = create('div', 'html-editor__bar')
  private readonly area = create('div', 'html-editor__text')
  private readonly source = create('textarea', 'html-editor__source')
  private readonly editor: Squire
  private settings: TextSettings = {}
  /** What the application side knows of the text. */
  private known = ''
  /** The user has changed the text since he came to it. */
  private isChanged = false

  constructor(
    node: HTMLElement,
    settings: TextSettings,
    private readonly element: Wrapped,
  ) {
    const { area, bar, source } = this
    bar.role = 'toolbar'
    bar.ariaLabel = ownWords('Formato', 'Format')
    Object.assign(area, { role: 'textbox', ariaLabel: ownWords('Testo', 'Text'), ariaMultiLine: 'true' })
    source.ariaLabel = 'HTML'
    source.hidden = true
    node.replaceChildren(bar, area, source)
    this.editor = new Squire(area, {
      sanitizeToDOMFragment: (html) => fragmentOf(safeHtml(element.client, html)),
    })
    this.editor.addEventListener('input', () => this.onInput())
    this.editor.addEventListener('pathChange', () => this.showFormats())
    this.editor.addEventListener('willPaste', (event) => this.onPaste(event as CustomEvent<Pasted>))
    source.addEventListener('input', () => this.onInput())
    // The buttons belong to the text: a tap on them doesn't leave it.
    node.addEventListener('focusout', ({ relatedTarget }) => {
      // When the focus leaves the page altogether, relatedTarget is null, contains(null) is false,
      // and the text is told then too.
      if (this.isChanged && !node.contains(relatedTarget as Node | null)) this.report('onChange')
    })
    // The first settings go the same way as later ones. The usual buttons stand in front, so that
    // the bar is drawn even if the settings have no btns.
    this.change({ btns: USUAL, ...settings })
  }

  get selected(): string {
    return this.editor.getSelectedText()
  }

  change(changes: TextSettings): true {
    const { btns, disabled, value } = changes
    // Merged before anything else, since drawBar and the html getter read the settings from here.
    this.settings = { ...this.settings, ...changes }
    if (btns !== undefined || 'hideButtonTexts' in changes) this.drawBar()
    if (value !== undefined) {
      // A text that stands here already would only move the cursor.
      if (value !== this.html) {
        this.show(value ?? '')
        this.source.value = value ?? ''
        // The user hasn't changed anything, so it isn't told.
        this.drawEmojis((draw) => {
          // This may run long after change has returned, as the emojis are loaded first. So
          // "known" has to be taken again here, or the next input would be compared with the text
          // that still had the codes.
          this.editor.modifyDocument(draw)
          this.known = this.html
        })
      }
      // The app's text takes the place of what the user had not yet told, so leaving the editor
      // now reports nothing.
      this.isChanged = false
    }
    const { autogrow, autogrowOnEnter, resetCss } = this.settings
    // The library would take this for something that the user has written.
    this.editor.modifyDocument(() => {
      this.area.classList.toggle('html-editor__text--grows', Boolean(autogrow || autogrowOnEnter))
      this.area.classList.toggle('html-editor__text--plain', resetCss === true)
      if (disabled !== undefined) this.area.contentEditable = String(!disabled)
    })
    if (disabled !== undefined) {
      this.source.readOnly = disabled === true
      this.drawBar()
    }
    // Taken from the editor and not from the given value, because the library writes it its own
    // way: "Ciao" becomes "<div>Ciao</div>". Comparing with the raw value would make an unchanged
    // text look new.
    this.known = this.html
    return true
  }

  switchMode(): void {
    const { area, source } = this
    // The copying must come before the flip below, since the html getter reads from whichever of
    // the two is shown.
    if (source.hidden) source.value = this.html
    else this.editor.setHTML(source.value)
    source.hidden = !source.hidden
    area.hidden = !source.hidden
  }

  /**
   * Goes straight to report without an event name, so the app gets the new value but neither
   * onInput nor onChange.
   */
  insert(html: string): void {
    this.editor.insertHTML(html)
    this.report()
  }

  destroy(): void {
    this.editor.destroy()
  }

  /** The app may rewrite what is being typed. The cursor stays behind as many letters. */
  private show(html: string): void {
    const { area, editor } = this
    if (document.activeElement !== area) {
      editor.setHTML(html)
      return
    }
    const before = editor.getSelection().cloneRange()
    // Only the start moves, so the range now covers everything from the beginning of the text to
    // the end of the selection. Its length must be taken before setHTML replaces the nodes.
    before.setStart(area, 0)
    let left = before.toString().length
    editor.setHTML(html)
    const texts = document.createTreeWalker(area, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const { length } = texts.currentNode as Text
      // With 3 letters before the cursor and new nodes "C" and "iao!", the first takes 1 and
      // leaves 2, so the cursor goes to offset 2 of the second. At a border it stays at the end of
      // the earlier node. If the new text is shorter than the count, no place is set here.
      if (left <= length) {
        before.setStart(texts.currentNode, left)
        before.collapse(true)
        editor.setSelection(before)
        return
      }
      left -= length
    }
  }

  private get html(): string {
    const { area, editor, source } = this
    // Pictures, lines, list items and table cells count as content even without a letter.
    const isEmpty = isBlank(area.textContent) && !area.querySelector('img, hr, li, td')
    // What the user has emptied still has a line, and no app would take that for an empty text.
    const html = source.hidden ? (isEmpty ? '' : editor.getHTML()) : source.value
    if (!this.settings.semantic) return html
    // "<b>Ciao</b>" becomes "<strong>Ciao</strong>". The tag letter must be followed by a space or
    // ">", so "<br>", "<img" and "<blockquote>" stay as they are.
    return html.replace(/(<\/?)([bis])(?=[ >])/gi, (_, start: string, tag: string) => {
      return start + SEMANTIC[tag.toLowerCase()]!
    })
  }

  private drawEmojis(change: (draw: () => void) => void): void {
    // The pattern wants a letter behind the colon, so a time such as "12:30:00" doesn't load the
    // emojis. The caller decides how the drawing is run: hidden from the library for the app's
    // text, openly for the user's.
    if (!EMOJI.test(this.area.textContent)) return
    import('./emojis').then(({ drawEmojis }) => change(() => drawEmojis(this.area))).catch(reportError)
  }

  private onInput(): void {
    // The library also takes it for an input when its node is closed for the user, or a browser's extension marks it.
    if (this.html === this.known) return
    this.drawEmojis((draw) => draw())
    const { asked } = this.element
    if (asked.has('onInput')) this.report('onInput')
    // Must follow the report, which resets the flag. If only onInput is asked for, the text is
    // told already and nothing is left for later. If onChange is asked for, or neither is, leaving
    // the editor reports it.
    this.isChanged = asked.has('onChange') || !asked.has('onInput')
  }

  private onPaste(event: CustomEvent<Pasted>): void {
    if (!this.settings.removeformatPasted || !event.detail.fragment) return
    event.preventDefault()
    this.editor.insertPlainText(event.detail.fragment.textContent ?? '', true)
  }

  private report(event?: string): void {
    this.isChanged = false
    // Set before sending, so that a later input event for the same text ends at the comparison in
    // onInput.
    this.known = this.html
    this.element.client.mainFrame.sendEvents([
      this.element.changeEvent('value', this.known),
      ...(event ? this.element.eventIfAsked(event) : []),
    ])
  }

  // --- The bar ---

  private drawBar(): void {
    const buttons = buttonsNow()
    // "undo,redo;strong" gives two groups, of two buttons and of one. Empty btns mean the usual
    // ones.
    const groups = (this.settings.btns || USUAL).split(';').map((group) => {
      const names = group.split(',').map((name) => name.trim())
      return create('div', 'html-editor__group', ...names.flatMap((name) => this.drawButton(name, buttons)))
    })
    this.bar.replaceChildren(...groups)
  }

  private drawButton(name: string, buttons: Readonly<Record<string, ToolbarButton>>): HTMLElement[] {
    // hasOwn keeps a name like "constructor" from finding something inherited. Unknown names give
    // an empty list, which flatMap drops.
    const kind = Object.hasOwn(buttons, name) ? buttons[name] : undefined
    if (!kind && name !== SOURCE) return []
    const { label, sign } = kind ?? { label: 'HTML', sign: '</>' }
    const button = create(
      'button',
      '',
      sign,
      ...(this.settings.hideButtonTexts === false ? [` ${label}`] : []),
    )
    Object.assign(button, { ariaLabel: label, title: label, disabled: this.settings.disabled === true })
    if (kind?.tag) button.dataset.tag = kind.tag
    // The selection stays in the text.
    button.addEventListener('mousedown', (event) => event.preventDefault())
    button.addEventListener('click', () => {
      if (!kind) this.switchMode()
      else if (kind.asks) this.ask(kind, kind.asks)
      else this.run(kind, {})
    })
    return [button]
  }

  private run(kind: ToolbarButton, answers: Readonly<Record<string, string>>): void {
    kind.run(this.editor, answers)
    this.editor.focus()
    // Called directly instead of waiting for the library's own event. A button that changed
    // nothing ends at the comparison there.
    this.onInput()
  }

  /** Asks in a line below the buttons. */
  private ask(kind: ToolbarButton, asks: NonNullable<ToolbarButton['asks']>): void {
    const names = asks.filter((name) => name !== 'width' || this.settings.imageWidthModalEdit)
    // Read before the focus goes to the fields, and put back before the button acts, so that the
    // link or picture lands where the user was.
    const selection = this.editor.getSelection()
    const questions = questionsNow()
    const fields = names.map((name) => {
      const field = create('input')
      field.ariaLabel = field.placeholder = questions[name]
      return field
    })
    const ready = create('button', '', 'OK')
    ready.type = 'submit'
    const form = create('form', 'html-editor__question', ...fields, ready)
    form.addEventListener('submit', (event) => {
      event.preventDefault()
      form.remove()
      this.editor.setSelection(selection)
      // Names and fields have the same order, so the answers come out as { address: "…", width:
      // "300" }, trimmed, and empty where nothing was written.
      this.run(kind, Object.fromEntries(names.map((name, at) => [name, fields[at]!.value.trim()])))
    })
    form.addEventListener('keydown', ({ key }) => {
      if (key !== 'Escape') return
      form.remove()
      this.editor.setSelection(selection)
      this.editor.focus()
    })
    // Only one question is open at a time; a new one takes the place of the old.
    this.bar.querySelector('form')?.remove()
    this.bar.append(form)
    fields[0]!.focus()
  }

  private showFormats(): void {
    // Only buttons with a tag can look pressed, such as bold. Undo or link have none and are left
    // alone.
    for (const button of this.bar.querySelectorAll<HTMLElement>('[data-tag]'))
      button.ariaPressed = String(this.editor.hasFormat(button.dataset.tag!))
  }
}

interface Pasted {
  readonly fragment?: DocumentFragment
}

/**
 * Markup parsed inside a template stays inert; importNode then makes a deep copy that belongs to
 * the page's document. Nothing is filtered here, so the caller passes the HTML through safeHtml
 * first.
 */
function fragmentOf(html: string): DocumentFragment {
  const template = document.createElement('template')
  template.innerHTML = html
  return document.importNode(template.content, true)
}

/** The library marks places with a character that has no width. */
function isBlank(text: string): boolean {
  return text.replaceAll('\u200B', '') === ''
}
