// Reads a delivered request, and shows it as a tree: what happened in a handler stands below it.

import type { LiveItem, LiveType } from './request'
import { liveTypes } from './request'

export interface TreeItem extends LiveItem {
  readonly id: string
  parent?: TreeItem
  readonly children: TreeItem[]
}

export interface RequestTree {
  readonly id: string
  readonly name: string
  readonly start: Date
  readonly items: readonly TreeItem[]
}

const SHOWN = new Set<LiveType>([
  liveTypes.info,
  liveTypes.query,
  liveTypes.exception,
  liveTypes.warning,
  liveTypes.log,
  liveTypes.enter,
])

/** Fails when an item names a handler that doesn't stand before it. */
export function readRequest(json: string): RequestTree {
  const { id, name, start, items } = JSON.parse(json) as Omit<RequestTree, 'items'> & { items: LiveItem[] }
  const known = new Map<string, TreeItem>()
  const open: TreeItem[] = []
  const tree = items.map((item, i): TreeItem => {
    const own: TreeItem = { ...item, id: `ite-${id}-${i + 1}`, children: [] }
    known.set(own.id, own)
    if (item.type === liveTypes.exit) {
      const entry = known.get(item.parentItem ?? '')
      if (entry?.type !== liveTypes.enter)
        throw new Error('Bad DTT request; exit method item without enter item')
      // Handlers that wait overlap, so it needn't be the last one.
      if (open.includes(entry)) open.splice(open.indexOf(entry), 1)
      own.parent = entry
    } else own.parent = open.at(-1)
    own.parent?.children.push(own)
    // Operations of the cloud have no element. Several run at once, and nothing of the page happens in them.
    if (item.type === liveTypes.enter && item.objid) open.push(own)
    return own
  })
  return { id, name, start: new Date(start), items: tree }
}

/** What a view shows below the request, or below an item. */
export function visibleChildren(node: RequestTree | TreeItem): TreeItem[] {
  const children = 'items' in node ? node.items.filter(({ parent }) => !parent) : node.children
  return children.filter(({ type }) => SHOWN.has(type))
}

export function totalTime({ items }: RequestTree): number {
  return items.reduce((most, { dt = 0 }) => Math.max(most, dt), 0)
}

/** Whether all handlers have ended. */
export function isComplete({ items }: RequestTree): boolean {
  const count = (wanted: LiveType): number => items.filter(({ type }) => type === wanted).length
  return count(liveTypes.exit) >= count(liveTypes.enter)
}

export function hasType(node: RequestTree | TreeItem, type: LiveType): boolean {
  return ('type' in node && node.type === type) || visibleChildren(node).some((child) => hasType(child, type))
}

/** All that is known of an item, with the outcome of a statement. */
export function detailsOf(
  { items }: RequestTree,
  { id, name, params = [], msg }: TreeItem,
): Record<string, unknown> {
  const results = items.filter(({ objid }) => objid === id).flatMap((result) => result.params ?? [])
  const named = [...params, ...results].map(({ _n, _v }) => [_n, _v])
  return { ...(name && { name }), ...Object.fromEntries(named), ...(msg !== undefined && { msg }) }
}
