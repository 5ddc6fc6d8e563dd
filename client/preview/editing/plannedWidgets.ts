// Says in plan mode what the widgets of the shown page are, and carries out where people put them.

import type { Client } from '../../client'
import type { Element } from '../../element/element'
import type { EditorMessage } from '../../viewEditor/messages'
import { elementIdOf, isContainer, isElement, isOfWidget } from '../../viewEditor/nodes'
import type { PlanMode } from '../../viewEditor/plan/planMode'
import type { Position } from './changes'
import type { Environment } from './environment'
import { designOfTool, isTool } from './toolBox'

/** As many levels as the editor tells apart. */
const MOST_LEVELS = 5
/** Milliseconds after which a change has reached the page. */
const DELAY = 50
/** The editor shows itself that a drag has begun, some milliseconds after that. */
const AFTER_DRAG_START = 20
/**
 * The elements of a holder have a single order, so above and left both mean before, and right and
 * below both mean behind.
 */
const POSITIONS: Readonly<Record<string, Position>> = {
  u: 'before',
  l: 'before',
  r: 'behind',
  d: 'behind',
  c: 'into',
}

export class PlannedWidgets {
  /**
   * Belongs to the current stay in plan mode. Its signal removes the drag listener and also tells
   * a delayed marking that the mode has ended.
   */
  private listening: AbortController | undefined

  constructor(
    private readonly client: Client,
    private readonly editor: PlanMode,
  ) {}

  begin(): void {
    this.mark()
    this.listening = new AbortController()
    const { signal } = this.listening
    const { defaultView } = this.client.root.ownerDocument
    // Listens in the app's own window, where drags of its widgets begin. Drags from the panel call
    // showTargets through the tool box instead.
    defaultView!.addEventListener('dragstart', () => setTimeout(() => this.showTargets(), AFTER_DRAG_START), {
      capture: true,
      signal,
    })
  }

  end(): void {
    this.listening?.abort()
  }

  /** All widgets of the page take another one, beside them or in them. */
  showTargets(): void {
    // Needed because the tool box calls this in every mode, and because the timer of a drag may
    // run out after plan mode has been left.
    if (!this.client.mainFrame.isPlanning()) return
    const sides = { top: true, left: true, right: true, bottom: true }
    const dropTarget = this.contents()
      .flatMap(({ elements = [] }) => elements.filter(isElement))
      .map((element) => ({ id: element.id, ...sides, self: isContainer(this.client, element) }))
    // An empty page has no widget to drop beside, so the whole screen becomes the target. Its drop
    // arrives as 'view' and goes to main.
    this.editor.startMainPlanDrag({ dropTarget, showMainDropTarget: dropTarget.length === 0 })
  }

  hideTargets(): void {
    this.editor.endPlanDrag()
  }

  markSoon(): void {
    // Does nothing if plan mode was never begun or has ended before the delay is over.
    setTimeout(() => this.listening?.signal.aborted === false && this.mark(), DELAY)
  }

  /** The element that takes what is dropped onto the whole screen. */
  get main(): Element | undefined {
    return this.contents().at(-1)
  }

  private mark(): void {
    for (const content of this.contents()) this.markBelow(content, 1)
  }

  /**
   * Level 1 is what lies directly in the content, and each step down adds one. Only level 1 is
   * told its drop sides, and only containers there that they take parts.
   */
  private markBelow({ elements = [] }: Element, level: number): void {
    if (level > MOST_LEVELS) return
    for (const element of elements.filter(isElement)) {
      const takesParts = level === 1 && isContainer(this.client, element)
      // What has the right level already isn't updated again, but its children are still visited,
      // since a new widget may be among them.
      if (element.design?.widgetLevel !== level)
        element.updateElement({
          ...(level === 1 && {
            pldrga: JSON.stringify({ top: true, left: true, right: true, bottom: true, self: takesParts }),
          }),
          ...(takesParts && { pldrp: '[{"self":true}]' }),
          wlvl: level,
        })
      this.markBelow(element, level + 1)
    }
  }

  /** The innermost contents of the pages that are shown. */
  private contents(): Element[] {
    const all = [...this.client.eleMap.values()].filter(isElement)
    // The offsetParent is null for an element that isn't displayed, which leaves out the contents
    // of hidden pages.
    const contents = all.filter(
      (element) => isOfWidget(this.client, element, 'IonContent') && element.domObj.offsetParent !== null,
    )
    // If content A holds content B, only B stays, so widgets are counted from the innermost one.
    return contents.filter(
      ({ domObj }) => !contents.some((other) => domObj !== other.domObj && domObj.contains(other.domObj)),
    )
  }
}

type Command = [string, (environment: Environment, message: EditorMessage) => void]

export const planCommands: readonly Command[] = [
  [
    'dropMainWidget',
    (environment, { drag, drop, pos }) => {
      // Without any shown content there is no main element, and the drop is ignored.
      const target = drop === 'view' ? environment.widgets.main?.id : String(drop)
      if (target) put(environment, String(drag), target, POSITIONS[String(pos)] ?? 'into')
    },
  ],
  [
    'dropSecondaryWidget',
    (environment, { drag, drop }) => put(environment, String(drag), String(drop), 'into'),
  ],
  [
    'swapSecondaryWidget',
    (environment, { drag, drop }) => {
      environment.screen.swap(idOf(drag), idOf(drop))
      environment.widgets.markSoon()
    },
  ],
  ['selectWidget', (environment, { id }) => environment.line.showElement(environment.client, idOf(id))],
]

function put({ screen, widgets }: Environment, dragged: string, target: string, position: Position): void {
  // What was dragged is either the name of a tool, which makes a new element, or the node id of a
  // widget that is already on the screen.
  if (isTool(dragged)) screen.add(designOfTool(dragged), target, position)
  else screen.move(idOf(dragged), target, position)
  // Waits until the change has reached the page, as a new or moved widget needs the marks of its
  // level.
  widgets.markSoon()
}

function idOf(nodeId: unknown): string {
  return elementIdOf({ id: String(nodeId) })
}
