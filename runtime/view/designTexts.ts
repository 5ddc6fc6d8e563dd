// The texts that elements have from their designs. When the user changes his language, those on open screens change, too.

import { t } from '../../common/texts'
import type { Session } from './session'
import type { TreeNode } from './treeNode'

type Node = TreeNode & { readonly app: Session }

/** Gives the words for a text. Translations know it by its id or by its own words. */
export type Say = (id: string, text: unknown) => unknown

interface DesignText {
  readonly property: string
  /** A text, or a tooltip or list with texts in it. */
  readonly value: (say: Say) => unknown
}

/** Properties whose values people read. Designs can write them without "&". */
export const READ_PROPERTIES: ReadonlySet<string> = new Set([
  'label',
  'title',
  'placeholder',
  'alt',
  'innerHTML',
  'okText',
  'cancelText',
  'doneText',
])

const texts = new WeakMap<object, readonly DesignText[]>()
/** Tooltips and lists that were made here. What the app has put in their place isn't among them. */
const made = new WeakSet<object>()

export function setText(node: Node, property: string, value: DesignText['value']): void {
  // Copies of the node have the same list.
  const others = texts.get(node)?.filter((text) => text.property !== property) ?? []
  texts.set(node, [...others, { property, value }])
  show(node, property, value(speaker(node.app, node.app.langCode)))
}

/** `copy`: a copy of a row template. */
export function shareTexts(source: object, copy: object): void {
  const known = texts.get(source)
  if (known) texts.set(copy, known)
}

/** What the app has changed since stays. `before`: the language that the user has read until now. */
export function translateScreens(session: Session, before: string | undefined): void {
  const [sayBefore, say] = [speaker(session, before), speaker(session, session.langCode)]
  for (const node of session.eleMap.values())
    for (const { property, value } of texts.get(node) ?? []) {
      const shown: unknown = Reflect.get(node, property)
      if (isObject(shown) ? made.has(shown) : shown === value(sayBefore)) show(node, property, value(say))
    }
}

function show(node: object, property: string, value: unknown): void {
  if (isObject(value)) made.add(value)
  Reflect.set(node, property, value)
}

function speaker({ application }: Session, language = ''): Say {
  return (id, text) => t({ id, t: text, lc: language }, application.i18m)
}

function isObject(value: unknown): value is object {
  return typeof value === 'object' && value !== null
}
