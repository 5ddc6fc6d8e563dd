// The library for diagrams, the largest of all. It is loaded when the first diagram is seen.

import mermaid from 'mermaid'
import { isOnDark } from '../kit/shownColour'
import type { DiagramSettings } from './diagram'

const SAMPLE = 'graph LR\n A --> B'

let count = 0
/** The library's settings hold for the whole page, so one diagram is drawn after the other. */
let last: Promise<void> = Promise.resolve()

/** Gives what removes the diagram. A text that isn't understood leaves what stands there. */
export function drawDiagram(node: HTMLElement, { value, options }: DiagramSettings): () => void {
  let isWanted = true
  const id = `diagram${++count}`
  const draw = async (): Promise<void> => {
    if (!isWanted) return
    try {
      const theme = isOnDark(node) ? 'dark' : 'default'
      // Texts may come from people, so they never bring scripts, whatever the settings say.
      mermaid.initialize({ theme, ...options, startOnLoad: false, securityLevel: 'strict' })
      const { svg } = await mermaid.render(id, (value || SAMPLE).replaceAll('\\n', '\n'))
      if (isWanted) node.innerHTML = svg
    } catch (error) {
      console.error('A diagram can not be drawn:', error)
      document.getElementById(`d${id}`)?.remove()
    }
  }
  last = last.then(draw)
  return () => (isWanted = false)
}
