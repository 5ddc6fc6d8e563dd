// Class words with an owner. When the owner sets new ones, only his earlier ones are removed. Others stay, such as the
// marks of errors and pressed nodes.

import type { Element } from '../../widget'

type Owner = 'widget' | 'screen'

const words = new WeakMap<Element, Map<Owner, readonly string[]>>()

export function setWords(element: Element, owner: Owner, text: string, node = element.domObj): void {
  const { classList } = node
  const owned = words.get(element) ?? new Map<Owner, readonly string[]>()
  words.set(element, owned)
  classList.remove(...(owned.get(owner) ?? []))
  // A word that is there already belongs to somebody else.
  const added = text.split(/\s+/).filter((word) => word !== '' && !classList.contains(word))
  classList.add(...added)
  owned.set(owner, added)
}
