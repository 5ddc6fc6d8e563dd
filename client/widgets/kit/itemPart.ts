// What a field and the list item around it do for each other. The item's text names the field, and the item gets class words
// that stand for the field. Each of them may come later than the other, and leave before it.

import { nextTurn } from '../../../common/turns'
import type { Element, TreeNode } from '../../widget'

const parts = new WeakMap<TreeNode, ItemPart>()

export class ItemPart {
  /** Class words that the item has because of this field. */
  readonly marks = new Set<string>()

  /** `takeName`: looks for the item's text. */
  constructor(
    field: Element,
    readonly takeName: () => void,
  ) {
    parts.set(field, this)
    // The text may be added after the field.
    nextTurn(takeName)
  }

  mark(item: globalThis.Element | null, word: string, isOn: boolean): void {
    item?.classList.toggle(word, isOn)
    this.marks[isOn ? 'add' : 'delete'](word)
  }
}

/** The item has a new text. */
export function nameFields({ elements = [] }: Element): void {
  for (const child of elements) parts.get(child)?.takeName()
}

/** The field has left the item. The others there keep the marks that they share with it. */
export function removeMarks({ domObj, elements = [] }: Element, field: TreeNode): void {
  domObj.classList.remove(...marksOf(field))
  for (const other of elements) domObj.classList.add(...marksOf(other))
}

const marksOf = (child: TreeNode): Iterable<string> => parts.get(child)?.marks ?? []
