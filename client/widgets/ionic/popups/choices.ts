// The choices of an alert, of which the user can choose one or several. He can tap them, use the keys, or search by
// typing. The box opens with those that he sees first, and the others follow.

import type { AlertInput } from '../../../../common/popups'
import { plainText } from '../../../../common/texts'
import { abs } from '../../../widget'
import type { Client } from '../../../widget'
import { create } from '../../kit/create'
import { haptic } from '../../kit/haptic'
import { setIcon } from '../../kit/icons'
import { makePressable } from '../../kit/press'
import { matchingLabels } from './matching'

export type ChoiceKind = 'radio' | 'checkbox'

interface Choice {
  readonly id: string
  readonly label: string
  readonly node: HTMLElement
}

const SELECTED = 'ion-alert-key-selected-item'
/** How many there are at first, and how many each frame adds. Most screens have no room for more than the first. */
const [AT_FIRST, IN_A_FRAME] = [20, 100]
/** Pixels of a choice that hasn't been seen yet. The style sheet has the same. */
const HEIGHT = 48

export class Choices {
  readonly group: HTMLElement
  private readonly choices: Choice[] = []
  private readonly missing: AlertInput[]
  /** The text of the missing ones. A tap on a box whose text has just changed wouldn't count. */
  private readonly missingText = create('span')
  /** Keeps the place of the missing ones. */
  private readonly gap = create('div', '', this.missingText)
  /** The selected one among the visible choices. Only used where there are keys to move it. */
  private selected: number

  constructor(
    private readonly client: Client,
    private readonly kind: ChoiceKind,
    private readonly inputs: readonly AlertInput[],
    private readonly onChoice: () => void,
  ) {
    this.group = create('div', `alert-${kind}-group`, this.gap)
    this.group.setAttribute('role', kind === 'radio' ? 'radiogroup' : 'group')
    this.missing = [...inputs]
    this.missingText.hidden = true
    const checked = inputs.findIndex((input) => input.checked)
    this.selected = Math.max(0, checked)
    this.add(Math.max(AT_FIRST, checked + 1))
  }

  /** Must be called when the box is open. */
  addOthers(): void {
    if (this.missing.length === 0) return
    requestAnimationFrame(() => {
      if (!this.group.isConnected) return
      this.add(IN_A_FRAME)
      this.addOthers()
    })
  }

  /** Adds all that are still missing. */
  complete(): void {
    if (this.missing.length > 0) this.add(this.missing.length)
  }

  private add(count: number): void {
    const { missing, gap } = this
    gap.before(...missing.splice(0, count).map((input) => this.create(input)))
    gap.style.height = `${missing.length * HEIGHT}px`
    this.missingText.textContent = missing.map(({ label }) => label).join('')
    if (missing.length > 0) return
    gap.remove()
    for (const { node } of this.choices) node.ariaPosInSet = node.ariaSetSize = null
  }

  private create({ id, label: given, checked = false, icon: iconName, src }: AlertInput): HTMLElement {
    const { kind, choices } = this
    // A record may have a number there, or nothing.
    const label = plainText(given ?? '')
    const words = `alert-tappable alert-${kind} disable-hover alert-${kind}-button alert-${kind}-button-default`
    const mark = create('div', `alert-${kind}-icon`, create('div', `alert-${kind}-inner`))
    const text = create('div', `alert-${kind}-label`, label)
    if (iconName) {
      const icon = create('ion-icon')
      setIcon(this.client, icon, iconName)
      text.prepend(icon)
    }
    if (src) {
      const picture = create('img')
      picture.loading = 'lazy'
      picture.src = abs(this.client, src)
      picture.alt = ''
      text.prepend(picture)
    }
    const inner = create('span', 'button-inner', mark, text)
    const node = create('button', words, inner)
    node.setAttribute('role', kind)
    // Only one radio button can be checked.
    setChecked(node, checked && !(kind === 'radio' && choices.some(isChecked)))
    // Screen readers count the missing ones, too.
    if (kind === 'radio' && this.missing.length > 0) {
      node.ariaPosInSet = String(choices.length + 1)
      node.ariaSetSize = String(this.inputs.length)
    }
    makePressable(node, () => this.choose(node))
    // Tab moves the focus, too, and only one choice may look selected.
    node.addEventListener('focus', () => this.select(node))
    choices.push({ id, label, node })
    return node
  }

  /** The chosen values, as they stand in the answer. */
  values(): Record<string, unknown> {
    if (this.kind === 'checkbox') {
      this.complete()
      return Object.fromEntries(this.choices.map((choice) => [choice.id, isChecked(choice)]))
    }
    const chosen = this.choices.find(isChecked)
    return chosen ? { value: chosen.id } : {}
  }

  /** Marks the selected choice and gives its node. At first that is the first checked one. */
  showSelected(): HTMLElement | undefined {
    const node = this.visible()[this.selected]?.node
    node?.scrollIntoView({ block: 'nearest' })
    if (!this.client.mainFrame.device.isMobile)
      for (const choice of this.choices) choice.node.classList.toggle(SELECTED, choice.node === node)
    return node
  }

  /** Moves the selection by key. The focus follows, unless the user is typing a search. */
  moveSelection(by: 1 | -1): void {
    const last = this.visible().length - 1
    this.selected = Math.max(0, Math.min(last, this.selected + by))
    const node = this.showSelected()
    if (!document.activeElement?.matches('input')) node?.focus()
  }

  chooseSelected(): void {
    const node = this.visible()[this.selected]?.node
    if (node) this.choose(node)
  }

  filter(text: string): void {
    this.complete()
    const shown = matchingLabels(
      this.choices.map(({ label }) => label),
      text,
    )
    this.choices.forEach(({ node }, at) => (node.hidden = !shown.has(at)))
    this.selected = 0
    this.showSelected()
  }

  private choose(node: HTMLElement): void {
    if (this.kind === 'radio')
      for (const choice of this.choices) setChecked(choice.node, choice.node === node)
    else setChecked(node, node.getAttribute('aria-checked') !== 'true')
    haptic(this.client)
    this.select(node)
    this.onChoice()
  }

  private select(node: HTMLElement): void {
    this.selected = this.visible().findIndex((choice) => choice.node === node)
    this.showSelected()
  }

  private visible(): Choice[] {
    return this.choices.filter(({ node }) => !node.hidden)
  }
}

function isChecked({ node }: Choice): boolean {
  return node.getAttribute('aria-checked') === 'true'
}

function setChecked(node: HTMLElement, isSet: boolean): void {
  node.setAttribute('aria-checked', String(isSet))
}
