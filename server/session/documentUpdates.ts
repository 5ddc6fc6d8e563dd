// A changed document reaches every copy of itself that the session and its screens hold, each once.

import type { Session } from './session'

interface DocumentHolder {
  handleDocUpdate(document: object): void
}

export class DocumentUpdates {
  /** Who has handled the change that is being spread. */
  private handled: Set<object> | null = null

  constructor(private readonly session: Session) {}

  spread(document: object): void {
    // Handling one change may cause another, which has its own way through the same documents.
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
