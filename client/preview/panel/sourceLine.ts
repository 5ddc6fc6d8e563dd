// Names the line of the sources that draws what somebody clicks, and the elements around it.

import type { Client } from '../../client'
import { elementOf, namedNode } from '../../viewEditor/nodes'
import { dragData } from '../../viewEditor/messages'
import type { Preview } from '../preview'
import { makeButton } from './button'
import { makeDraggable } from './draggable'
import type { Tool } from './panel'
import { sessionOf } from './session'
import type { DevelopedNode } from './session'

interface SourceLines {
  project: string
  /** The innermost first. */
  lines: { file: string; line: number }[]
}

export class SourceLine implements Tool {
  readonly title = 'Last clicked'
  /** Somebody has clicked the name of an element. */
  onChoose: ((id: string) => void) | undefined
  /** The design id of the element that is shown. It stays the same when the app is loaded again. */
  shown: string | undefined
  private place!: HTMLElement
  private preview!: Preview

  open(place: HTMLElement, preview: Preview): void {
    this.place = place
    this.preview = preview
    place.textContent = 'Click on something in the app: here you read where it is written.'
  }

  /** `node`: a node of the app. */
  show(client: Client, node: HTMLElement | undefined): void {
    const element = elementOf(client, namedNode(node ?? null))
    if (element) this.showElement(client, element.id)
  }

  showElement(client: Client, id: string): void {
    const session = sessionOf(client)
    const clicked = session?.eleMap.get(id)
    if (!session || !clicked) return
    this.shown = clicked.pid
    const path = document.createElement('div')
    path.className = 'path'
    path.append(...pathOf(clicked).map((node) => this.nameOf(node)))
    const lines = document.createElement('div')
    this.place.replaceChildren(path, lines)
    const stack = placeOf(clicked, session.application.designPlaces)
    if (stack) showLines(lines, stack).catch((error: unknown) => console.error(error))
  }

  private nameOf(node: DevelopedNode): HTMLElement {
    const text = node.name || node.pid?.split('.').at(-1) || '…'
    const name = makeButton(text, () => this.onChoose?.(node.id))
    name.title = node.pid ?? ''
    if (!node.isView()) makeDraggable(name, { [dragData.elements]: node.id }, this.preview)
    return name
  }
}

/** The element with everything around it, down from its screen. */
function pathOf(clicked: DevelopedNode): DevelopedNode[] {
  const path = [clicked]
  while (path[0]!.parent && !path[0]!.isView()) path.unshift(path[0]!.parent)
  return path
}

/** What the screen makes itself has no design. Then it is that of the element around it. */
function placeOf(clicked: DevelopedNode, places?: ReadonlyMap<string, Error>): string | undefined {
  for (let at: DevelopedNode | null | undefined = clicked; at; at = at.parent) {
    const place = at.pid === undefined ? undefined : places?.get(at.pid)
    if (place) return place.stack
  }
  return undefined
}

async function showLines(shown: HTMLElement, stack: string): Promise<void> {
  const answer = await fetch(`/dev/line?at=${encodeURIComponent(stack)}`)
  const { project, lines } = (await answer.json()) as SourceLines
  shown.append(...lines.map(({ file, line }) => linkTo(project, `${file}:${line}`)))
}

/** Opens the line in the editor, if that has taken on such addresses. */
function linkTo(project: string, place: string): HTMLElement {
  const link = document.createElement('a')
  link.href = `vscode://file${project}/${place}`
  link.textContent = place
  return link
}
