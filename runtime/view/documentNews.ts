// Tells every copy of a document, in the session and its screens, that it has changed. Each copy hears it once.

import type { Session } from './session'

interface DocumentHolder {
  handleDocUpdate(document: object): void
}

export class DocumentNews {
  /** The copies that have already heard of the current change. */
  private handled: Set<object> | null = null

  constructor(private readonly session: Session) {}

  spread(document: object): void {
    // Handling one change may cause another one, which has to reach the same copies again.
    const outer = this.handled
    this.handled = new Set()
    try {
      for (const held of Object.values(this.session) as unknown[])
        if (holdsDocuments(held)) held.handleDocUpdate(document)
      for (const view of this.session.views) view.handleDocUpdate(document)
    } finally {
      this.handled = outer
    }
  }

  isNew(object: object): boolean {
    if (this.handled?.has(object)) return false
    this.handled?.add(object)
    return true
  }
}

export function holdsDocuments(value: unknown): value is DocumentHolder {
  return typeof value === 'object' && value !== null && 'handleDocUpdate' in value
}
