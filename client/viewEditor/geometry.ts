// The environment may show the page smaller or larger.

import type { Client } from '../client'

export function zoomOf({ root: { ownerDocument: page } }: Client): number {
  return Number.parseInt(page.body.style.zoom, 10) / 100 || 1
}
