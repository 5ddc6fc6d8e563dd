// Notices what handlers assign to elements and their styles, and hands it over to the renderer on the next turn: one
// command for each element, with the values that hold at that moment.

import type { ClientCommand } from '../../common/protocol'
import { transPropMap } from '../../common/protocol'
import { nextTurn } from '../../common/turns'
import type { Session } from '../session/session'
import { takeEchoes } from './clientChanges'
import type { StyleRecord } from './description'
import { readStyle, sentStyle, styleName } from './elementStyle'
import { isInternal } from './internalProperties'
import type { RemElem } from './remElem'
import { sentValue } from './sentForm'
import { TreeNode } from './treeNode'

/** How many elements one turn hands over, so that a screen that changes all over leaves room for other work. */
const ELEMENTS_PER_TURN = 100

interface ElementChange {
  /** Properties in the order of their first change; "style" stands for the entries of `style`. */
  names: Set<string>
  style: Set<string>
}

/** The changes of one session that still have to be handed over. */
export class ElementChanges {
  private readonly changed = new Map<RemElem, ElementChange>()
  private turns = 0

  constructor(private readonly session: Session) {}

  add(element: RemElem, name: string, styleNames: Iterable<string> = []): void {
    let change = this.changed.get(element)
    if (!change) {
      change = { names: new Set(), style: new Set() }
      this.changed.set(element, change)
      this.askForTurns()
    }
    change.names.add(name)
    for (const styleName of styleNames) change.style.add(styleName)
  }

  /** As many turns as the waiting elements need, asked for now so that the commands of one handler stay together. */
  private askForTurns(): void {
    while (this.turns * ELEMENTS_PER_TURN < this.changed.size) {
      this.turns++
      nextTurn(() => this.handOver())
    }
  }

  private handOver(): void {
    this.turns--
    let room = ELEMENTS_PER_TURN
    for (const [element, change] of this.changed) {
      if (room-- === 0) break
      this.changed.delete(element)
      const command = element.obs ? updateCommand(element, change) : null
      if (command) this.session.sendCommands([command])
    }
    this.askForTurns()
  }
}

/** The element as everybody else addresses it. */
export function wrapElement<E extends RemElem>(element: E): E {
  element.style = wrapStyle(element, element.style)
  return new Proxy<E>(element, elementTraps)
}

const elementTraps: ProxyHandler<RemElem> = {
  set(element, name, value: unknown) {
    if (typeof name === 'symbol') return Reflect.set(element, name, value)
    if (name === 'style') {
      replaceStyle(element, value)
      return true
    }
    const old = element.get(name)
    const stored = Reflect.set(element, name, value)
    noteChange(element, name, old, value)
    return stored
  },
  deleteProperty(element, name) {
    const old: unknown = Reflect.get(element, name)
    const deleted = Reflect.deleteProperty(element, name)
    if (typeof name === 'string') noteChange(element, name, old, undefined)
    return deleted
  },
}

function noteChange(element: RemElem, name: string, old: unknown, value: unknown): void {
  if (!element.obs || value === old || isInternal(name)) return
  if (typeof value === 'function' || value instanceof TreeNode) return
  element.app.elementChanges.add(element, name)
}

function replaceStyle(element: RemElem, value: unknown): void {
  const old = element.style
  const record = readStyle(value)
  // A text that is no record is CSS text: the renderer takes it as it is.
  element.style = record ? wrapStyle(element, record) : (value as StyleRecord)
  if (!element.obs) return
  // Entries that the new style no longer has must leave the page too.
  const names = record ? [...Object.keys(old), ...Object.keys(record)] : []
  element.app.elementChanges.add(element, 'style', names)
}

function wrapStyle(element: RemElem, style: StyleRecord): StyleRecord {
  return new Proxy(style, new StyleTraps(element))
}

class StyleTraps implements ProxyHandler<StyleRecord> {
  constructor(private readonly element: RemElem) {}

  set(style: StyleRecord, name: string, value: string | number): boolean {
    this.change(style, styleName(name), value)
    return true
  }

  deleteProperty(style: StyleRecord, name: string): boolean {
    this.change(style, styleName(name), undefined)
    return true
  }

  private change(style: StyleRecord, name: string, value: string | number | undefined): void {
    const changed = style[name] !== value
    if (value === undefined) delete style[name]
    else style[name] = value
    if (changed && this.element.obs) this.element.app.elementChanges.add(this.element, 'style', [name])
  }
}

function updateCommand(element: RemElem, change: ElementChange): ClientCommand | null {
  if (!element.sendChg) return null
  const online = !element.app.application.isOffline()
  const content: Record<string, unknown> = {}
  for (const name of change.names) {
    const value = name === 'style' ? changedStyle(element, change.style, online) : sentValue(element, name)
    content[online ? (transPropMap.get(name) ?? name) : name] = value
  }
  const echoes = takeEchoes(element)
  if (echoes) content['clid'] = echoes
  return { obj: element.id, id: 'updateElement', cnt: content }
}

/** The changed entries; those that have gone are cleared on the page by an empty text. */
function changedStyle(element: RemElem, names: Set<string>, online: boolean): unknown {
  const { style } = element
  if (typeof style === 'string') return style
  const entries = [...names].map((name) => [name, style[name] ?? ''] as const)
  return sentStyle(element.app, Object.fromEntries(entries), online)
}
