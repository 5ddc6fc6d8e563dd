// Makes an element, or changes one, from its design.

import { isRecord } from '../../common/values'
import type { ElementDescription, TranslatableEntry } from './description'
import { keepPlace } from './designPlaces'
import { READ_PROPERTIES, setText } from './designTexts'
import type { Say } from './designTexts'
import { readStyle } from './elementStyle'
import { isReserved } from './internalProperties'
import type { RemElem } from './remElem'
import type { TreeNode, TreeParent } from './treeNode'
import type { View } from './view'

export function buildElement(element: RemElem, description: ElementDescription): void {
  const { app } = element
  // The design id comes first, because translations use it by default.
  element.pid = designId(element.parent, description)
  keepPlace(element, description)
  for (const [name, value] of Object.entries(description)) {
    if (name === 'id' || name === 'children' || name.startsWith('_')) continue
    if (name === 'style') element.style = readStyle(value) ?? {}
    else setFromDesign(element, name, value)
  }
  element.id = app.generateCounter()
  app.eleMap.set(element.id, element)
  if (!description.children) return
  element.elements = []
  for (const child of description.children) addNode(element, element.view, child)
}

/** Makes the node that the design describes and puts it at the end of the parent's children, under its name. */
function addNode(parent: TreeParent, view: View, description: ElementDescription): TreeNode {
  const node = view.createNode(description, parent)
  const siblings = (parent.elements ??= [])
  siblings.push(node)
  nameNode(parent, node)
  return node
}

/** The parent refers to its children by their names. */
export function nameNode(parent: TreeParent, node: TreeNode): void {
  if (!node.name) return
  if (isReserved(parent, node.name))
    throw new Error(
      `No element can have the name "${node.name}": what holds it has its own use for that name`,
    )
  Reflect.set(parent, node.name, node)
}

/** Merges a design into the element: entries that replace its own, and children, each by its design id. */
export function mergeDescription(element: RemElem, description: ElementDescription): void {
  keepPlace(element, description)
  if (overrides(description))
    for (const [name, value] of Object.entries(description)) {
      if (name === 'id' || name === 'oid' || name === 'children' || name.startsWith('_')) continue
      if (name === 'style') Object.assign(element.style, readStyle(value))
      else setFromDesign(element, name, value)
    }
  if (description.children) mergeChildren(element, element.view, description.children)
}

/** Merges each design into the child that it is meant for, or adds it. */
export function mergeChildren(
  parent: TreeParent,
  view: View,
  descriptions: readonly ElementDescription[],
): void {
  for (const description of descriptions) {
    const child = parent.elements?.find((node) => isMeant(node, description))
    if (!child) addNode(parent, view, description)
    // A nested screen applies its own design by itself.
    else if (parent.isView() || !child.isView()) child.applyDefaults?.(description)
  }
}

/** Sets a property from a design; "&" before the name marks a translatable text. */
export function setFromDesign(node: TreeNode & { app: RemElem['app'] }, name: string, value: unknown): void {
  const pid = node.pid ?? ''
  if (name.startsWith('&')) {
    const { id = pid, t: text } = value as TranslatableEntry
    setText(node, name.slice(1), (say) => say(id + name, text))
  } else if (READ_PROPERTIES.has(name)) setText(node, name, (say) => say(`${pid}&${name}`, value))
  else if (name === 'tooltip') {
    const id = `${pid}&tooltip`
    setText(node, name, (say) => (isRecord(value) ? translateTooltip(value, id, say) : say(id, value)))
  } else if (Array.isArray(value) && value.some(isChoice))
    setText(node, name, (say) => value.map((item) => (isChoice(item) ? translateChoice(item, say) : item)))
  else Reflect.set(node, name, value)
}

/** The element's design id. Without one it is the way to the element: "Home.page.header". */
export function designId(parent: TreeParent | null, description: ElementDescription): string {
  return description.id ?? `${parent?.pid ?? ''}.${description.name ?? ''}`
}

/**
 * Whether the design replaces entries. Generated designs mark that with `_xc`; designs without ids are written by hand
 * and always do.
 */
function overrides(description: ElementDescription): boolean {
  return description._xc === true || (description.id === undefined && description.oid === undefined)
}

function isMeant(node: TreeNode, { id, oid, name }: ElementDescription): boolean {
  if (id === undefined && oid === undefined) return node.name === name
  return node.pid !== undefined && (node.pid === id || node.pid === oid)
}

/** Its text has one of these names: the last one in the Bootstrap set. */
const TOOLTIP_TEXTS = ['text', 'content', 'title']

function translateTooltip(tooltip: Readonly<Record<string, unknown>>, id: string, say: Say): object {
  const texts = TOOLTIP_TEXTS.filter((name) => name in tooltip)
  return { ...tooltip, ...Object.fromEntries(texts.map((name) => [name, say(id, tooltip[name])])) }
}

type Choice = Readonly<Record<string, unknown>>

/** The items of a value list have names `n` and details `d`. Lists of dates or other objects aren't value lists. */
function isChoice(item: unknown): item is Choice {
  return isRecord(item) && (item.n !== undefined || item.d !== undefined)
}

function translateChoice(item: Choice, say: Say): Choice {
  const { id, n, d } = item
  const part = (name: string): string => (typeof id === 'string' ? `${id}&${name}` : '')
  return {
    ...item,
    ...(n !== undefined && { n: say(part('text'), n) }),
    ...(d !== undefined && { d: say(part('detail'), d) }),
  }
}
