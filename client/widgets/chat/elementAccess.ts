// What the program on the other side may do with the app's elements: "form.name" reads one, "form.name.value=Ada" changes
// it, "form.send.click()" taps it. Passwords and other secrets are never read.

import { Element } from '../../widget'
import type { Client, TreeNode } from '../../widget'

/**
 * `propertyValue` is null both for what may not be read and for what isn't a text, a number or a
 * boolean.
 */
export interface Reading {
  objectName: string
  propertyName: string
  propertyValue: string | number | boolean | null
}

/** Gives what was read, if the operation reads. */
export function runOperation(client: Client, description: string, access: string): Reading | undefined {
  // The last part is the operation and the rest is the way to the element: `form.nome.value` gives
  // the path `form`, `nome` and the operation `value`.
  const path = description.split('.')
  const operation = path.pop() ?? ''
  const element = path.length > 0 ? findByPath(client, path) : undefined
  if (!element) return undefined
  // A value may have brackets.
  const [name = '', value = ''] = operation
    .split(operation.includes('=') ? '=' : '(')
    .map((part) => part.trim())
  if (/[=(]/.test(operation)) {
    // A tap goes the same way as a change: `click()` is split at the bracket and sets the property
    // `click`. Without the right `rw` it is dropped, and nothing is answered in either case.
    if (access === 'rw') element.setProperty({ propName: name, propValue: valueOf(value) })
    return undefined
  }
  return { objectName: element.name, propertyName: name, propertyValue: readable(element, name) }
}

/**
 * Compares names from the element upwards, so `form.nome` fits a `nome` whose direct parent is
 * `form`, wherever that form stands. The search goes into each element before its next sibling,
 * and the first fit wins.
 */
function findByPath({ mainFrame }: Client, path: readonly string[]): Element | undefined {
  const wanted = path.toReversed()
  const fits = (element: Element): boolean => {
    let node: TreeNode | undefined = element
    return wanted.every((name) => {
      const isNamed = node instanceof Element && node.name === name
      // Above the topmost element it becomes undefined, and a path with names left over then fits
      // nothing.
      node = node instanceof Element ? node.parent : undefined
      return isNamed
    })
  }
  const search = (nodes: readonly TreeNode[] = []): Element | undefined => {
    for (const node of nodes) {
      if (node instanceof Element && fits(node)) return node
      const inside = search(node.elements)
      if (inside) return inside
    }
    return undefined
  }
  return search(mainFrame.views)
}

function valueOf(text: string): string | number | boolean {
  // `true` becomes a boolean, `7` a number, and `Ada` stays a text. An empty text is kept apart
  // because `Number` would make 0 of it.
  if (text === 'true' || text === 'false') return text === 'true'
  return text !== '' && Number.isFinite(Number(text)) ? Number(text) : text
}

function readable(element: Element, name: string): string | number | boolean | null {
  const { domObj } = element
  // Looks at the field in the document as well, so a password field is covered even when the
  // element itself isn't marked as secret.
  const isSecret = element.isSecret || (domObj instanceof HTMLInputElement && domObj.type === 'password')
  // The test comes first, so a secret property isn't even fetched.
  const value: unknown = isSecret || name.startsWith('_') ? null : Reflect.get(element, name)
  return ['string', 'number', 'boolean'].includes(typeof value) ? (value as string) : null
}
