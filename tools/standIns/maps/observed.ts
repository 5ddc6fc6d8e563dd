// The properties and events that all objects of the maps script have.

export type Listener = (event?: unknown) => void

export interface MapsEventListener {
  remove(): void
}

export class Observed {
  private readonly listeners = new Map<string, Set<Listener>>()
  private readonly values = new Map<string, unknown>()

  /**
   * The same function added twice under one name is kept once, and either handle removes it.
   */
  addListener(name: string, listener: Listener): MapsEventListener {
    const known = this.listeners.get(name) ?? new Set()
    this.listeners.set(name, known.add(listener))
    return { remove: () => known.delete(listener) }
  }

  get(name: string): unknown {
    return this.values.get(name)
  }

  set(name: string, value: unknown): void {
    this.values.set(name, value)
    // The object reacts before its listeners hear of the change, so they find an overlay already
    // redrawn.
    this.changed(name)
    this.fire(`${name}_changed`)
  }

  setOptions(options: object | null | undefined): void {
    // An undefined option keeps the old value, while null is set. Properties are set one by one in
    // the order of the object, each with its own event.
    for (const [name, value] of Object.entries(options ?? {})) if (value !== undefined) this.set(name, value)
  }

  fire(name: string, event?: unknown): void {
    // Listeners run with the object as "this". One may remove itself during the loop, since a Set
    // allows that.
    for (const listener of this.listeners.get(name) ?? []) listener.call(this, event)
  }

  clearListeners(name?: string): void {
    if (name === undefined) this.listeners.clear()
    else this.listeners.delete(name)
  }

  /** Objects override this to react to their own changes. */
  protected changed(_name: string): void {}
}

/** The script's functions for events. They work with every object. */
export const event = {
  addListener: (object: Observed, name: string, listener: Listener) => object.addListener(name, listener),
  addListenerOnce(object: Observed, name: string, listener: Listener): MapsEventListener {
    const once = object.addListener(name, (content) => {
      // Removed before the call, so a listener that triggers the same event again isn't called a
      // second time.
      once.remove()
      listener(content)
    })
    return once
  },
  removeListener: (listener: MapsEventListener | null) => listener?.remove(),
  clearListeners: (object: Observed, name: string) => object.clearListeners(name),
  clearInstanceListeners: (object: Observed) => object.clearListeners(),
  trigger: (object: Observed, name: string, content?: unknown) => object.fire(name, content),
}
