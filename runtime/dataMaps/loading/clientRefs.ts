// A map's query may refer to values of the running app: "view.dmShops.row.Codice", "app.utente.IDLingua",
// "this.parent.Codice". Each load writes the current values into its copy of the query. The map of a screen also
// watches these values, and loads again when one has changed.

import { compareValues } from '../../../common/values'
import { getClientRefs } from '../../database/findClientRefs'
import type { QueryObject, QueryToken } from '../../database/query'
import type { ObjectChange } from '../../view/observer'
import type { RemElem } from '../../view/remElem'
import type { TreeParent } from '../../view/treeNode'
import { TreeNode } from '../../view/treeNode'
import type { DataMap } from '../dataMap'

interface Reference {
  object?: object | undefined
  property: string
  value: unknown
  /** When it had that value, in milliseconds. */
  readAt: number
}

/** Milliseconds between a look at the clock and ours. */
const HASTE = 20

/** An object and its property, which a token can name instead of a path. */
interface DirectReference {
  obj?: object
  prop?: string
}

export class ClientRefs {
  /** The references by their paths. Undefined until a load needs them. */
  private references: Map<string, Reference> | undefined
  private watched: RemElem[] = []

  constructor(private readonly map: DataMap) {}

  /** Finds the objects that new paths of the query lead to, and watches them. */
  attach(): void {
    const { map } = this
    if (!map.query) return
    const references = (this.references ??= new Map())
    for (const token of getClientRefs(map.query)) {
      const path = String(token.expr)
      if (references.has(path)) continue
      const { obj, prop } = token as DirectReference
      const { object, property } = obj && prop ? { object: obj, property: prop } : this.follow(path)
      const reference: Reference = { object, property, value: null, readAt: Date.now() }
      reference.value = currentValue(reference)
      references.set(path, reference)
      // A map outside a screen keeps the values that it has found, without watching them.
      if (!object || !map.parentElement || map.isClosed) continue
      endWithScreen(map)
      map.app.application.observer.observe(object, this.onChange)
    }
  }

  /** Writes the values into the references of the query. */
  resolve(query: QueryObject): void {
    if (!this.references) this.attach()
    for (const token of getClientRefs(query)) {
      const reference = this.references?.get(String(token.expr))
      if (reference) token.value = reference.value
      // A path that leads nowhere gives null. It is still written as a value, never as SQL.
      else token.value ??= null
    }
  }

  /** Whether the condition compares with a value of one of the objects. */
  refersTo(condition: QueryToken, objects: ReadonlySet<object | undefined>): boolean {
    this.attach()
    return getClientRefs({ where: [condition] }).some((token) => {
      const object = this.references?.get(String(token.expr))?.object
      return object !== undefined && objects.has(object)
    })
  }

  /**
   * A full load begins. The screen may have put other objects in the place of those that the last one has found. Outside a
   * screen the map keeps its values.
   */
  begin(): void {
    if (this.map.parentElement) this.refresh()
  }

  /** Makes the next load follow all paths again. */
  refresh(): void {
    this.detach()
    this.references = undefined
  }

  /** Watches the values as before. The map needs another load when one has changed meanwhile. */
  followAgain(): void {
    const before = this.references
    if (!before) return
    this.refresh()
    this.attach()
    for (const [path, { value }] of this.references ?? [])
      if (!compareValues(value, before.get(path)?.value)) this.map.needReload = true
  }

  detach(): void {
    const { observer } = this.map.app.application
    for (const { object } of this.references?.values() ?? [])
      if (object) observer.unobserve(object, this.onChange)
    this.stopWatchingVisibility()
  }

  /** Runs a waiting load once the list can be seen. */
  watchVisibility(box: RemElem): void {
    if (this.watched.length > 0) return
    for (let node: TreeParent | null = box; node && !node.isView(); node = node.parent)
      this.watched.push(node)
    for (const element of this.watched) this.map.app.application.observer.observe(element, this.onVisibility)
  }

  stopWatchingVisibility(): void {
    for (const element of this.watched.splice(0))
      this.map.app.application.observer.unobserve(element, this.onVisibility)
  }

  private readonly onVisibility = (): void => this.map.refreshData()

  private readonly onChange = (changes: ObjectChange[]): void => {
    for (const reference of this.references?.values() ?? []) {
      if (!changes.some((change) => concerns(change, reference))) continue
      const value = currentValue(reference)
      if (compareValues(value, reference.value) || isNewAtEachLook(reference, value)) continue
      Object.assign(reference, { value, readAt: Date.now() })
      this.map.needReload = true
    }
    this.map.refreshData()
  }

  private follow(path: string): { object?: object | undefined; property: string } {
    const names = path.replaceAll(/\["([^"]+)"\]/g, '.$1').split('.')
    const property = names.pop() ?? ''
    let object = this.root(names)
    for (const [i, name] of names.entries()) {
      if (!object) break
      if (name === 'row' && isMap(object)) return i === names.length - 1 ? { object, property } : { property }
      const next: unknown = Reflect.get(object, name)
      object = typeof next === 'object' && next !== null ? next : undefined
    }
    return { object, property }
  }

  /** The object with which a path begins. Its names are removed from the list. */
  private root(names: string[]): object | undefined {
    const { view, app, this: context } = this.map
    switch (names.shift()) {
      case 'view':
        return view
      case 'app':
        return app
      case 'this':
        return context ?? this.map
      case 'App':
        // Names of classes may contain points, so the longest name is tried first.
        for (let count = names.length; count > 0; count--) {
          const found = app.application.classes.get(names.slice(0, count).join('.'))
          if (found) {
            names.splice(0, count)
            return found
          }
        }
    }
    return undefined
  }
}

/** Otherwise a map that the screen hasn't added as its part would watch for good. */
function endWithScreen(map: DataMap): void {
  const { view, parentElement } = map
  if (view && parentElement === view && !view.elements.includes(map)) view.elements.push(map)
}

function concerns({ object, name }: ObjectChange, reference: Reference): boolean {
  if (object !== reference.object) return false
  return (
    name === reference.property || (isMap(object) && (name === 'row' || name === `row.${reference.property}`))
  )
}

/** A map stands for its current row. */
export function currentValue({ object, property }: Pick<Reference, 'object' | 'property'>): unknown {
  if (!object) return null
  const holder = isMap(object) ? object.row : object
  return (holder && Reflect.get(holder, property)) ?? null
}

/** As the present moment is. A map that followed it would load again without an end. */
function isNewAtEachLook(reference: Reference, value: unknown): boolean {
  if (!compareValues(value, currentValue(reference))) return true
  const { value: before, readAt } = reference
  if (!(value instanceof Date && before instanceof Date)) return false
  // Two looks within a millisecond see the same moment.
  return Math.abs(value.getTime() - before.getTime() - (Date.now() - readAt)) < HASTE
}

/** Recognises a map without importing the class, which uses this module itself. */
function isMap(object: object): object is DataMap {
  return object instanceof TreeNode && 'uiRows' in object
}
