// Prints a request of the live trace in the browser's console, as groups that open.

import { liveTypes } from './request'
import { detailsOf, hasType, readRequest, totalTime, visibleChildren } from './requestTree'
import type { RequestTree, TreeItem } from './requestTree'

/**
 * The first match wins, so a group with both an exception and a warning gets the exception's
 * colour.
 */
const COLOURS = [
  [liveTypes.exception, 'color: #d33'],
  [liveTypes.warning, 'color: #b80'],
] as const

export function printRequest(json: string): void {
  const request = readRequest(json)
  const title = `%c${request.name} %c${totalTime(request)} ms`
  // Each %c takes the next argument as its style: first the name's, then the time's.
  console.groupCollapsed(title, colourOf(request), 'color: grey; font-weight: normal')
  for (const item of visibleChildren(request)) printItem(request, item)
  console.groupEnd()
}

function printItem(request: RequestTree, item: TreeItem): void {
  // The name goes into the title, and the rest is printed beside it as an object.
  const { name, ...details } = detailsOf(request, item)
  const title = `%c${item.dt ?? 0} ms ${typeof name === 'string' ? name : ''}`
  const children = visibleChildren(item)
  if (children.length === 0) console.log(title, colourOf(item), details)
  else {
    console.group(title, colourOf(item), details)
    for (const child of children) printItem(request, child)
    console.groupEnd()
  }
}

/**
 * Looks through the visible descendants too, so a collapsed group already shows that something
 * inside went wrong. An empty style leaves the text as it is.
 */
function colourOf(node: RequestTree | TreeItem): string {
  return COLOURS.find(([type]) => hasType(node, type))?.[1] ?? ''
}
