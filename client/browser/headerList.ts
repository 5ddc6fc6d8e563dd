// Entries that the application side adds to the page's head and removes again. The head itself is the only list of
// them.

import type { HeadEntry } from '../../common/screens'
import { declareCommands } from '../commands/clientObject'
import type { ClientObject } from '../commands/clientObject'

const headCommands = declareCommands<HeaderList>(['add', 'remove'])

export class HeaderList implements ClientObject {
  readonly id = 'header-list-ui'

  get commands(): ReadonlySet<string> {
    return headCommands
  }

  add(entry?: HeadEntry): void {
    if (!entry?.headType) return
    const { headType, innerHTML, ...attributes } = entry
    if (headType === 'title') {
      document.title = String(entry.value)
      return
    }
    const node = headType === 'html' ? document.documentElement : document.createElement(headType)
    for (const [name, value] of Object.entries(attributes)) node.setAttribute(name, String(value))
    if (innerHTML !== undefined) node.innerHTML = innerHTML
    if (headType !== 'html') document.head.append(node)
  }

  /** Removes the first entry that has all these attributes. */
  remove(entry?: HeadEntry): void {
    if (!entry?.headType) return
    const { headType: _tag, ...attributes } = entry
    const isMeant = (node: globalThis.Element): boolean =>
      Object.entries(attributes).every(([name, value]) => node.getAttribute(name) === value)
    Array.from(document.head.children)
      .find((node) => node.hasAttributes() && isMeant(node))
      ?.remove()
  }
}
