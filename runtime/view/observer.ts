// Tells watchers of an object when its properties change. Code may announce a change by itself. All other changes are
// found by comparing the watched objects with copies, after each piece of work. Elements don't need this: they tell the
// renderer by themselves.

import { nextTurn } from '../../common/turns'
import type { ExceptionHandler } from '../errors/exceptions'
import { unwrap } from './elementWrapper'
import { isInternal } from './internalProperties'
import { TreeNode } from './treeNode'

export type ObservedObject = object

export interface ObjectChange {
  type: 'update'
  name: string
  object: ObservedObject
  oldValue?: unknown
}

export type ObserverCallback = (changes: ObjectChange[]) => void

/** Announces changes of one object at once. */
export interface Notifier {
  notify(change: { name: string; oldValue?: unknown }): void
}

interface Registration {
  callback: ObserverCallback
  /** The properties as the callback last knew them. */
  known: Map<string, unknown>
}

/**
 * What watchers change is compared, too. A property with a new value at each look would keep that going for good, and so
 * would watchers that change each other. They rest after so many calls.
 */
const MOST_CALLS = 50

/** Changes of these properties don't matter to anybody who shows the object. */
const skippedProps: ReadonlySet<string> = new Set(['id', 'name', 'class', 'pid', 'rownum'])

export class Observer {
  private readonly observers = new Map<ObservedObject, Registration[]>()
  private marked = false
  /** How often each callback was called since the last pause or answer from outside. */
  private readonly calls = new Map<Registration, number>()

  /** `handleException` gets the failure of a callback. The other callbacks are still called. */
  constructor(private readonly handleException: ExceptionHandler) {}

  /** The callback hears of changes of the object until its owner ends that. What has closed may come back. */
  observe(object: ObservedObject, callback: ObserverCallback): void {
    const registrations = this.observers.get(object) ?? []
    if (registrations.some((registration) => registration.callback === callback)) return
    // A new list each time: somebody may be going through the old one.
    const added = { callback, known: new Map(plainProperties(object)) }
    this.observers.set(object, [...registrations, added])
  }

  unobserve(object: ObservedObject, callback: ObserverCallback): void {
    const left = this.observers.get(object)?.filter((registration) => registration.callback !== callback)
    if (left && left.length > 0) this.observers.set(object, left)
    else this.observers.delete(object)
  }

  /** Whether somebody hears of changes of the object. */
  isObserved(object: ObservedObject): boolean {
    return this.observers.has(object)
  }

  /** From now on nobody hears of changes of the object. */
  deleteObservers(object: ObservedObject): void {
    this.observers.delete(object)
  }

  getNotifier(object: ObservedObject): Notifier {
    return {
      notify: (change) => {
        for (const { callback } of this.observers.get(object) ?? [])
          this.tell(callback, [{ type: 'update', object, ...change }])
      },
    }
  }

  /** Called wherever an answer from outside arrives. The objects are compared once the app has handled it. */
  markObservers(): void {
    // Answers may come one after the other without a pause. Nobody rests over what they bring.
    this.calls.clear()
    this.markForOwnChanges()
  }

  /** The app may have changed something by itself: in a timer, of which nobody else knows, or in a watcher. */
  markForOwnChanges(): void {
    if (this.marked || this.observers.size === 0) return
    this.marked = true
    nextTurn(() => this.observeObservers())
  }

  private observeObservers(): void {
    for (const [object, registrations] of this.observers)
      for (const registration of registrations) {
        const calls = this.calls.get(registration) ?? 0
        const changes = calls < MOST_CALLS ? takeChanges(object, registration.known) : []
        if (changes.length === 0) continue
        this.calls.set(registration, calls + 1)
        this.tell(registration.callback, changes)
      }
    // Changes that the callbacks make are found after the next piece of work.
    this.marked = false
    // Elements that they have changed ask for the next round before this.
    nextTurn(() => {
      if (!this.marked) this.calls.clear()
    })
  }

  private tell(callback: ObserverCallback, changes: ObjectChange[]): void {
    try {
      callback(changes)
    } catch (error) {
      this.handleException(error)
    }
  }
}

function takeChanges(object: ObservedObject, known: Map<string, unknown>): ObjectChange[] {
  const changes: ObjectChange[] = []
  for (const [name, value] of plainProperties(object)) {
    const oldValue = known.get(name)
    if (Object.is(value, oldValue)) continue
    changes.push({ type: 'update', name, object, oldValue })
    known.set(name, value)
  }
  return changes
}

function plainProperties(object: ObservedObject): [string, unknown][] {
  return (Object.entries(unwrap(object)) as [string, unknown][]).filter(
    ([name, value]) =>
      !skippedProps.has(name) &&
      !isInternal(name) &&
      typeof value !== 'function' &&
      !(value instanceof TreeNode),
  )
}
