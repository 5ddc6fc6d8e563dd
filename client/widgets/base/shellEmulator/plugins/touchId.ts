// Keeps passwords for an app, without asking for a finger.

import type { PluginRequest } from '../pluginRequest'

/** The passwords are gone with the page: nothing in a browser would guard them. */
export class TouchId {
  private readonly keys = new Map<unknown, unknown>()

  isAvailable(request: PluginRequest): void {
    request.setResult(true)
  }

  save(request: PluginRequest): void {
    this.keys.set(request.params.key, request.params.password)
    request.setResult()
  }

  verify(request: PluginRequest): void {
    request.setResult(this.keys.get(request.params.key))
  }

  has(request: PluginRequest): void {
    request.setResult(Boolean(this.keys.get(request.params.key)))
  }

  delete(request: PluginRequest): void {
    const isKept = Boolean(this.keys.get(request.params.key))
    this.keys.delete(request.params.key)
    request.setResult(isKept)
  }
}
