// Dialogs, menus, messages, tables and progress.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { materialWidgets } from '../../../common/widgets/material'
import { declareProperties, Element } from '../../widget'
import type { Client, ElementDescription, PropertySet, PropertyTable } from '../../widget'
import { setWords } from '../kit/classWords'
import { create } from '../kit/create'
import { likeMenu, openBeside, openedBy } from '../kit/dropDown'
import { likeButton } from '../kit/likeButton'
import { ListLink } from '../kit/links'
import type { Beside } from '../kit/placement'
import { installQuestions } from '../kit/questions'
import { boxProperties, ScreenBox } from '../kit/screenBox'
import { fromRow, rowNode, rowProperties } from '../kit/tableWidgets'
import { textTag } from '../kit/textTag'
import { ownWords } from '../kit/ownWords'

/**
 * The look gives installQuestions the class words for each part of its boxes, so they appear like
 * the dialogs of this set.
 */
export function installPopups(client: Client): void {
  const look = {
    frame: 'material',
    box: 'mdl-dialog',
    content: 'mdl-dialog__inside',
    title: 'mdl-dialog__title',
    text: 'mdl-dialog__content',
    field: 'mdl-textfield__input',
    actions: 'mdl-dialog__actions',
    button: 'mdl-button',
    first: 'mdl-color--primary',
  }
  installQuestions(client, look, (_client, text) => ({ text }))
}

const dialogProperties = declareProperties(rowProperties(materialWidgets.MDDialog), boxProperties)

/**
 * The behaviour comes from ScreenBox and not from fromRow, so the properties and the node of the
 * row have to be named here.
 */
export class MDDialog extends ScreenBox {
  override get properties(): PropertyTable {
    return dialogProperties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    return rowNode(materialWidgets.MDDialog, description)
  }
}

export class MDFooterLink extends ListLink {}

/**
 * The menu belongs to the element that comes just before it in the same parent, and opens beside
 * that one. Without such an element, show places it beside the parent.
 */
export class MDMenu extends fromRow(materialWidgets.MDMenu) {
  private opener: HTMLElement | undefined

  override get commands(): ReadonlySet<string> {
    return new Set([...super.commands, 'show', 'hide'])
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    // With 'auto' the browser itself closes the menu on Escape or a click elsewhere.
    node.popover = 'auto'
    likeMenu(node)
    // The last element is the one before the menu only while the menu itself has not been entered
    // in the parent's elements.
    const before = this.parent.elements?.at(-1)
    if (before && 'domObj' in before) {
      this.opener = before.domObj
      // The empty handler is enough, because openedBy attaches the opening.
      if (!this.opener.matches('button, input')) likeButton(this.opener, () => undefined)
      // The place is passed as a function, so it is worked out from the class words of the moment
      // and not from those at creation.
      openedBy(this.opener, node, () => this.place())
    }
    // Otherwise they would also press the row around the menu.
    for (const pressed of [node, this.opener])
      pressed?.addEventListener('click', (event) => event.stopPropagation())
    return node
  }

  show(): void {
    openBeside(this.opener ?? this.parent.domObj, this.domObj, this.place())
  }

  hide(): void {
    this.domObj.hidePopover()
  }

  /**
   * The class words decide: 'mdl-menu--top-right' gives top and end, 'mdl-menu--bottom-left' gives
   * bottom and start. Without such words it is bottom and start.
   */
  private place(): Beside {
    const { className } = this.domObj
    return {
      side: className.includes('mdl-menu--top') ? 'top' : 'bottom',
      align: /mdl-menu--\w+-right/.test(className) ? 'end' : 'start',
    }
  }
}

const rowTable = declareProperties<MDTableRow>({
  selected: (row, isSelected: unknown) => row.select(isSelected === true),
})

export class MDTableRow extends fromRow(materialWidgets.MDTableRow) {
  private readonly choice = create('input')

  override get properties(): PropertyTable {
    return rowTable
  }

  /** In a table whose rows can be chosen, each begins with a checkbox. The one in the head chooses all. */
  protected override createNode(description: ElementDescription): HTMLElement {
    const row = super.createNode(description)
    const section = this.parent.domObj
    // The section must already stand in its table here, or closest finds nothing and the row gets
    // no checkbox.
    if (!section.closest('.mdl-data-table--selectable')) return row
    const isHead = section.localName === 'thead'
    this.choice.type = 'checkbox'
    this.choice.ariaLabel = isHead ? ownWords('Tutti', 'All') : ownWords('Scegli', 'Choose')
    this.choice.addEventListener('change', () => this.report(isHead))
    row.append(create(isHead ? 'th' : 'td', 'mdl-data-table__select', this.choice))
    return row
  }

  /**
   * Setting checked from code fires no change event, so report can call this on its own row and on
   * others without starting itself again.
   */
  select(isSelected: boolean): void {
    this.choice.checked = isSelected
    this.domObj.classList.toggle('is-selected', isSelected)
  }

  /**
   * The checkbox in the head sets every row of the table's bodies and sends their changes
   * together: with three such rows, three 'selected' events go out in one call. The head row is
   * filtered out and sends none of its own. Any other checkbox reports just its row.
   */
  private report(isHead: boolean): void {
    const { checked } = this.choice
    const table = 'parent' in this.parent ? this.parent.parent : undefined
    const rows =
      isHead && table instanceof Element
        ? table.getElements(MDTableRow).filter(({ parent }) => parent.domObj.localName === 'tbody')
        : [this]
    for (const row of rows) row.select(checked)
    this.client.mainFrame.sendEvents(rows.map((row) => row.changeEvent('selected', checked)))
  }
}

export class MDTableCell extends fromRow(materialWidgets.MDTableCell) {
  protected override createNode(description: ElementDescription): HTMLElement {
    // The parent is the row, and its node must already be in the section for the tag to come out
    // right.
    const isHead = this.parent.domObj.parentElement?.localName === 'thead'
    return rowNode({ ...materialWidgets.MDTableCell, tag: isHead ? 'th' : 'td' }, description)
  }
}

/** The tags and class words of texts that have a place of their own. */
const TEXTS: ReadonlyMap<unknown, readonly [tag: string, words: string]> = new Map([
  ['title', ['span', 'mdl-layout-title']],
  ['logo', ['span', 'mdl-logo']],
  ['spacer', ['div', 'mdl-layout-spacer']],
  ['icon', ['span', 'material-icons']],
  ['heading', ['h1', 'mdl-mega-footer__heading']],
])

/**
 * 'heading' gives h1 from the map, and a type that is not in the map is left to textTag.
 */
const tagOf = (type: unknown): string => TEXTS.get(type)?.[0] ?? textTag(type)

const textProperties = declareProperties<MDText>({
  ...rowProperties(materialWidgets.MDText),
  type(text, type: unknown) {
    text.changeTag(tagOf(type))
    // A type without words of its own passes an empty string, since the words of the type before
    // would otherwise remain.
    setWords(text, 'widget', TEXTS.get(type)?.[1] ?? '')
  },
})

export class MDText extends fromRow(materialWidgets.MDText) {
  override get properties(): PropertyTable {
    return textProperties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    return rowNode({ ...materialWidgets.MDText, tag: tagOf(description.type) }, description)
  }

  /** The kit's font draws an icon for a text that says its name. */
  override updateElement(props: PropertySet): void {
    super.updateElement(props)
    // This comes after the update, which may have changed the class. A screen reader would
    // otherwise read the icon's name aloud; null takes the attribute away again.
    this.domObj.ariaHidden = this.domObj.matches('.material-icons') ? 'true' : null
  }
}

const progressProperties = declareProperties<MDProgress>({
  ...rowProperties(materialWidgets.MDProgress),
  // '40' gives a width of 40% and the same number for screen readers. What is no number counts as
  // 0, and values above 100 are not cut.
  progress({ bar, domObj }, value: unknown) {
    bar.style.width = `${Number(value) || 0}%`
    domObj.ariaValueNow = String(Number(value) || 0)
  },
  buffer: ({ ready }, value: unknown) => (ready.style.width = `${Number(value) || 0}%`),
})

export class MDProgress extends fromRow(materialWidgets.MDProgress) {
  readonly bar = create('div', 'mdl-progress__bar')
  readonly ready = create('div', 'mdl-progress__buffer')

  override get properties(): PropertyTable {
    return progressProperties
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    node.append(this.ready, this.bar)
    return node
  }
}

/** Milliseconds for which a message is shown. */
const USUAL_TIME = 2750

interface Message {
  readonly message: string
  readonly timeout: number
  readonly actionText: string
}

/**
 * Messages are shown one at a time in the order they came. The timer doubles as the sign that one
 * is showing: it is undefined exactly when the bar is free, so show starts the queue only then and
 * showNext carries it on.
 */
export class MDSnackBar extends fromRow(materialWidgets.MDSnackBar) {
  private readonly text = create('div', 'mdl-snackbar__text')
  private readonly action = create('button', 'mdl-snackbar__action')
  private readonly waiting: Message[] = []
  private timer: ReturnType<typeof setTimeout> | undefined

  override get commands(): ReadonlySet<string> {
    return new Set([...super.commands, 'show'])
  }

  protected override get ownEvents(): readonly string[] {
    return [...super.ownEvents, 'onClick']
  }

  protected override createNode(description: ElementDescription): HTMLElement {
    const node = super.createNode(description)
    node.append(this.text, this.action)
    this.action.addEventListener('click', () => {
      // The event has to go out before showNext, which overwrites the text that is read here.
      this.client.mainFrame.sendEvents(this.eventIfAsked('onClick', { actionText: this.action.textContent }))
      this.showNext()
    })
    return node
  }

  show(given: unknown): void {
    // A bare value is the message itself: 'Saved' is shown for 2750 milliseconds without a button.
    // A timeout of 0 gets the usual time as well.
    const { message, timeout, actionText } = isRecord(given) ? given : { message: given }
    this.waiting.push({
      message: plainText(message ?? ''),
      timeout: Number(timeout) || USUAL_TIME,
      actionText: plainText(actionText ?? ''),
    })
    if (this.timer === undefined) this.showNext()
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    // Otherwise the timer would go on showing waiting messages in a bar that is closed.
    clearTimeout(this.timer)
    super.close(firstLevel, triggerAnimation)
  }

  private showNext(): void {
    // After a click the old timer is still running and would cut the next message short.
    clearTimeout(this.timer)
    // Must be reset even when nothing waits, or a later show would take the bar for busy and never
    // start.
    this.timer = undefined
    const next = this.waiting.shift()
    this.domObj.classList.toggle('mdl-snackbar--active', next !== undefined)
    if (!next) return
    this.text.textContent = next.message
    this.action.textContent = next.actionText
    // A button that nobody listens to is not offered, even if the message brings a text for it.
    this.action.hidden = next.actionText === '' || !this.asked.has('onClick')
    this.timer = setTimeout(() => this.showNext(), next.timeout)
  }
}
