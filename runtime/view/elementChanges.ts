// Notices what handlers assign to elements and their styles. On the next turn the renderer gets one command for each
// changed element, with the values of that moment.

import type { ClientCommand } from '../../common/protocol'
import { transPropMap } from '../../common/protocol'
import { nextTurn } from '../../common/turns'
import type { Session } from './session'
import { takeEchoes } from './clientChanges'
import { sentStyle } from './elementStyle'
import { styleEntries, WHOLE_STYLE } from './elementWrapper'
import type { RemElem } from './remElem'
import { sentValue } from './sentForm'

/** How many elements are handed over at a time. */
const MOST_ELEMENTS = 100

interface ElementChange {
  /** Properties in the order of their first change. "style" stands for all entries of `style`. */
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

  /** Asks for as many turns as the waiting elements need. Asking now keeps the commands of one handler together. */
  private askForTurns(): void {
    while (this.turns * MOST_ELEMENTS < this.changed.size) {
      this.turns++
      nextTurn(() => this.handOver())
    }
  }

  private handOver(): void {
    this.turns--
    this.session.application.observer.markForOwnChanges()
    let room = MOST_ELEMENTS
    for (const [element, change] of this.changed) {
      if (room-- === 0) break
      this.changed.delete(element)
      const command = element.obs ? updateCommand(element, change) : null
      if (command) this.session.sendCommands([command])
    }
    this.askForTurns()
  }
}

function updateCommand(element: RemElem, change: ElementChange): ClientCommand | null {
  const echoes = takeEchoes(element, change.names)
  if (!element.sendChg) return null
  const online = !element.app.application.isOffline()
  const content: Record<string, unknown> = {}
  for (const name of change.names) {
    const value = name === 'style' ? changedStyle(element, change.style, online) : sentValue(element, name)
    content[online ? (transPropMap.get(name) ?? name) : name] = value
  }
  if (element.dataTurn) content['dataTurn'] = element.dataTurn.count
  return { obj: element.id, id: 'updateElement', cnt: { ...content, ...echoes } }
}

/** The changed entries. An empty text clears an entry that is gone. */
function changedStyle(element: RemElem, names: Set<string>, online: boolean): unknown {
  const style = styleEntries(element)
  if (!style) return element.style
  const changed = names.has(WHOLE_STYLE) ? [WHOLE_STYLE, ...Object.keys(style)] : [...names]
  const entries = changed.map((name) => [name, style[name] ?? ''] as const)
  return sentStyle(element.app, Object.fromEntries(entries), online)
}
