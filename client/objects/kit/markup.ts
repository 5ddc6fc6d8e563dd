// Nodes with texts that may hold markup. Names that strangers have typed end up in them.

import { safeHtml } from '../../widget'
import type { Client } from '../../widget'
import { create } from './create'

export function markup(client: Client, tag: string, words: string, text: unknown): HTMLElement {
  const node = create(tag, words)
  node.innerHTML = safeHtml(client, text)
  return node
}
