// The texts that elements have from their designs. When the user changes his language, those on open screens change, too.

import { t } from '../../common/texts'
import type { Session } from './session'
import type { TreeNode } from './treeNode'

type Node = TreeNode & { readonly app: Session }

interface DesignText {
  readonly property: string
  readonly id: string
  readonly text: unknown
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

export function setText(node: Node, text: DesignText): void {
  // Copies of the node have the same list.
  const others = texts.get(node)?.filter(({ property }) => property !== text.property) ?? []
  texts.set(node, [...others, text])
  Reflect.set(node, text.property, translated(node.app, text))
}

/** `copy`: a copy of a row template. */
export function shareTexts(source: object, copy: object): void {
  const known = texts.get(source)
  if (known) texts.set(copy, known)
}

/** What the app has changed since stays. `before`: the language that the user has read until now. */
export function translateScreens(session: Session, before: string | undefined): void {
  for (const node of session.eleMap.values())
    for (const text of texts.get(node) ?? [])
      if (Reflect.get(node, text.property) === inLanguage(session, text, before))
        Reflect.set(node, text.property, translated(session, text))
}

export function translated(session: Session, text: Pick<DesignText, 'id' | 'text'>): unknown {
  return inLanguage(session, text, session.langCode)
}

function inLanguage(
  { application }: Session,
  { id, text }: Pick<DesignText, 'id' | 'text'>,
  language: string | undefined,
): unknown {
  return t({ id, t: text, lc: language ?? '' }, application.i18m)
}
