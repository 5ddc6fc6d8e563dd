// Answers the editor in the app's page: selects what people click, and changes the running screen as they drop things.

import type { Client } from '../../client'
import { Editor } from '../../viewEditor/editor'
import type { DropEffect, DropPosition, EditorMessage, EditProxy } from '../../viewEditor/messages'
import { elementIdOf, isElement, markSelected } from '../../viewEditor/nodes'
import { sessionOf } from '../panel/session'
import type { SourceLine } from '../panel/sourceLine'
import { RunningScreen } from './changes'
import type { Position } from './changes'
import { planCommands, PlannedWidgets } from './plannedWidgets'
import { designOfTool } from './toolBox'

type Handler = (environment: Environment, message: EditorMessage) => void

const ENTER = 13
const ESCAPE = 27

/**
 * Looked up by the message's c in appCmd. The commands of plan mode are spread in last, so one of
 * them would replace an entry above that had the same name.
 */
const HANDLERS = new Map<string, Handler>([
  ['mouseDown', (environment, message) => environment.onPress(message)],
  // A press may have taken away the marks of what stays selected.
  ['mouseUp', (environment) => environment.select(environment.selected)],
  ['viewSelect', (environment) => environment.select([])],
  ['deselect', (environment) => environment.select([])],
  ['keydown', (environment, { key }) => environment.onKey(key)],
  [
    'ondrop',
    ({ screen }, { dragid, dropid, op }) => {
      for (const id of String(dragid).split(' ')) screen.move(id, String(dropid), positionOf(op))
    },
  ],
  [
    'ontooldrop',
    ({ screen }, { toolid, dropid, op }) =>
      screen.add(designOfTool(String(toolid)), String(dropid), positionOf(op)),
  ],
  [
    'resize',
    ({ screen }, { rsid, l, t, w, h }) => {
      const style = Object.entries({ left: l, top: t, width: w, height: h })
      // A message may carry only some of the four values. One with just l '10px' and w '50px' sets
      // left and width, and leaves top and height as they are.
      const changed = style.filter((one): one is [string, string] => typeof one[1] === 'string')
      screen.setStyle(String(rsid), Object.fromEntries(changed))
    },
  ],
  ['changeProp', ({ screen }, { id, n, v }) => screen.setProperty(id!, String(n), v)],
  ...planCommands,
])

/**
 * Stands between the editor in the app's page and the preview. The editor gets this object with
 * each change of mode, sends its messages to appCmd, and asks it what may be dropped where.
 */
export class Environment implements EditProxy {
  readonly screen: RunningScreen
  readonly widgets: PlannedWidgets
  /**
   * Replaced as a whole and not changed in place, because select compares the array itself to tell
   * a repeated call from a new choice.
   */
  selected: readonly string[] = []
  private readonly editor: Editor

  constructor(
    readonly client: Client,
    readonly line: SourceLine,
  ) {
    this.editor = new Editor(client)
    this.screen = new RunningScreen(client)
    this.widgets = new PlannedWidgets(client, this.editor.plan)
  }

  /**
   * This and the two other modes begin with leave, so that neither a selection nor the drag
   * listener of plan mode outlasts a change.
   */
  use(): void {
    this.leave()
    this.editor.setEditMode(false, this)
  }

  edit(): void {
    this.leave()
    this.editor.setEditMode(true, this)
    // Comes after setEditMode, since choose selects only while the editor says that it is editing.
    this.chooseAgain()
  }

  plan(): void {
    this.leave()
    this.editor.setPlanMode(true, this)
    this.widgets.begin()
  }

  select(ids: readonly string[]): void {
    const { client, editor } = this
    const elements = ids.map((id) => client.eleMap.get(id)).filter(isElement)
    // With the very array that is selected already, as after mouseUp, the marks in the app stay
    // and only the highlights are drawn again. Otherwise ids without an element on the page are
    // dropped from the selection.
    if (ids !== this.selected) {
      this.selected = elements.map(({ id }) => id)
      markSelected(client, this.selected)
    }
    editor.highlight.clear()
    for (const element of elements) editor.highlight.show(element)
  }

  /** Somebody has clicked the name of an element in the panel. */
  choose(id: string): void {
    if (this.editor.isEditing()) this.select([id])
    this.line.showElement(this.client, id)
  }

  /** Goes on with the element that was chosen before the app has been loaded again. */
  private chooseAgain(): void {
    const { shown } = this.line
    const nodes = [...(sessionOf(this.client)?.eleMap.values() ?? [])]
    const isSeen = (id: string): boolean => {
      const element = this.client.eleMap.get(id)
      return isElement(element) && element.domObj.checkVisibility()
    }
    // Several nodes can have the same pid, for example on a page that is hidden. The first one
    // that can be seen is taken.
    const found = nodes.find(({ id, pid }) => pid === shown && isSeen(id))
    if (shown && found) this.choose(found.id)
  }

  // --- What the editor tells and asks ---

  appCmd(messages: readonly EditorMessage[]): void {
    // What comes behind the same element must be placed from the last to the first.
    const isBehind = messages.length > 1 && messages.every(({ op }) => Number(op) > 0)
    // A, B and C dropped behind T are placed as C, B, A, each directly behind T, which leaves T,
    // A, B, C. Messages without a handler are skipped.
    for (const message of isBehind ? messages.toReversed() : messages)
      HANDLERS.get(message.c)?.(this, message)
  }

  isObjectDraggable(
    operation: 1 | 2,
    targetId: string,
    position: DropPosition,
    sourceId: string | null,
  ): DropEffect {
    // A source can't come into itself or into what it holds. With null as the source, only the
    // existence of a fitting holder counts.
    if (!this.screen.takes(targetId, positionOf(position), sourceId)) return 'none'
    return operation === 1 ? 'copy' : 'move'
  }

  propertyOf(id: string, name: string): unknown {
    return this.screen.propertyOf(id, name)
  }

  onOpenView(): void {
    this.select([])
    if (this.editor.isPlanning()) this.widgets.markSoon()
  }

  onPress({ id = '', ctr, target, readOnly }: EditorMessage): void {
    const node = target as HTMLElement | undefined
    // Reads the source line of what was pressed, but leaves the selection alone.
    if (readOnly) {
      this.line.show(this.client, node)
      return
    }
    const element = elementIdOf({ id })
    if (!element) return
    // With ctr the element joins the selection. The set keeps one that is already in it from
    // standing there twice, so pressing it again doesn't deselect it.
    this.select(ctr ? [...new Set([...this.selected, element])] : [element])
    this.line.showElement(this.client, element)
  }

  onKey(key: unknown): void {
    const [id, ...others] = this.selected
    if (key === ESCAPE) this.select([])
    else if (key === ENTER && id && others.length === 0) this.editor.openWidgetEditor(id)
  }

  /**
   * Also works before plan mode has ever begun, since there is nothing to abort then.
   */
  private leave(): void {
    this.select([])
    this.widgets.end()
  }
}

/**
 * Only the sign counts: -1 is before, 0 into and 1 behind. What isn't a number fails both
 * comparisons and so ends up behind.
 */
function positionOf(op: unknown): Position {
  const position = Number(op)
  if (position === 0) return 'into'
  return position < 0 ? 'before' : 'behind'
}
