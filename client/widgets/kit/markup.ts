// Makes nodes with texts that may contain markup. Strangers can have typed parts of these texts.

import { safeHtml } from '../../widget'
import type { Client } from '../../widget'
import { create } from './create'

export function markup(client: Client, tag: string, words: string, text: unknown): HTMLElement {
  const node = create(tag, words)
  node.innerHTML = safeHtml(client, text)
  return node
}
