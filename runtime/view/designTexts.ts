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

/** The language in which a node says its texts. */
interface SaidTexts {
  readonly language: string | undefined
  readonly texts: readonly DesignText[]
}

const said = new WeakMap<object, SaidTexts>()
/** Tooltips and lists that were made here. What the app has put in their place isn't among them. */
const made = new WeakSet<object>()

export function setText(node: Node, property: string, value: DesignText['value']): void {
  renewTexts(node)
  const { langCode: language } = node.app
  // Copies of the node have the same list.
  const others = said.get(node)?.texts.filter((text) => text.property !== property) ?? []
  said.set(node, { language, texts: [...others, { property, value }] })
  show(node, property, value(speaker(node.app, language)))
}

/** `copy`: a copy of a row template. */
export function shareTexts(source: object, copy: object): void {
  const known = said.get(source)
  if (known) said.set(copy, known)
}

export function translateScreens(session: Session): void {
  for (const node of session.eleMap.values()) renewTexts(node as Node)
}

/**
 * Gives the node's texts in the user's present language. Row templates and closed screens need it when they are used again.
 * What the app has changed since stays.
 */
export function renewTexts(node: Node): void {
  const known = said.get(node)
  if (!known || known.language === node.app.langCode) return
  const { app } = node
  said.set(node, { ...known, language: app.langCode })
  const [sayBefore, say] = [speaker(app, known.language), speaker(app, app.langCode)]
  for (const { property, value } of known.texts) {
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
