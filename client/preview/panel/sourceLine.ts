// Names the line of the sources that draws what somebody clicks.

import type { Client } from '../../client'
import { findParentElementFromDomObj } from '../../element/nodes'
import type { Tool } from './panel'
import { sessionOf } from './session'
import type { DevelopedNode } from './session'

interface SourceLines {
  project: string
  /** The innermost first. */
  lines: { file: string; line: number }[]
}

export const sourceLine: Tool = {
  title: 'Last clicked',
  open(place, { frame }) {
    place.textContent = 'Click on something in the app: here you read where it is written.'
    frame.whenOpen((client) => {
      const listen = (event: Event): void => {
        // A click that moves the focus to a field may come twice.
        if (event.target) show(place, client, event.target as HTMLElement).catch(report)
      }
      frame.window.document.addEventListener('click', listen, { capture: true })
    })
  },
}

async function show(place: HTMLElement, client: Client, node: HTMLElement): Promise<void> {
  const session = sessionOf(client)
  const clicked = session?.eleMap.get(elementAt(client, node) ?? '')
  if (!session || !clicked) return
  const name = document.createElement('code')
  name.textContent = clicked.pid ?? ''
  place.replaceChildren(name)
  const stack = placeOf(clicked, session.application.designPlaces)
  if (!stack) return
  const answer = await fetch(`/dev/line?at=${encodeURIComponent(stack)}`)
  const { project, lines } = (await answer.json()) as SourceLines
  // Somebody may have clicked again meanwhile.
  if (name.isConnected) place.append(...lines.map(({ file, line }) => linkTo(project, `${file}:${line}`)))
}

/** The id of the element around the node. */
function elementAt(client: Client, node: HTMLElement): string | undefined {
  for (let at: HTMLElement | null = node; at; at = at.parentElement) {
    const found = findParentElementFromDomObj(client, at)
    if (found && found.id !== 'popup') return found.id
  }
  return undefined
}

/** What the screen makes itself has no design. Then it is that of the element around it. */
function placeOf(clicked: DevelopedNode, places?: ReadonlyMap<string, Error>): string | undefined {
  for (let at: DevelopedNode | null | undefined = clicked; at; at = at.parent) {
    const place = at.pid !== undefined && places?.get(at.pid)
    if (place) return place.stack
  }
  return undefined
}

/** Opens the line in the editor, if that has taken on such addresses. */
function linkTo(project: string, place: string): HTMLElement {
  const link = document.createElement('a')
  link.href = `vscode://file${project}/${place}`
  link.textContent = place
  return link
}

function report(error: unknown): void {
  console.error(error)
}
