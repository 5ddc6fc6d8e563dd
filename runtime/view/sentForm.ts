// Writes an element in the form that the renderer gets when it first sees it.

import { transPropMap } from '../../common/protocol'
import { cloneObject, isRecord } from '../../common/values'
import type { SentElement, SentView } from './description'
import { renewTexts } from './designTexts'
import { sentStyle } from './elementStyle'
import { styleEntries, unwrap } from './elementWrapper'
import { isInternal } from './internalProperties'
import type { RemElem } from './remElem'
import { TreeNode } from './treeNode'

const PASSWORD_MARK = '§'
const LONGEST_MARK = 8

export function sentForm(wrapped: RemElem): SentElement {
  renewTexts(wrapped)
  const element = unwrap(wrapped)
  const sent: SentElement = {}
  const events: string[] = []
  for (const [name, value] of Object.entries(element) as [string, unknown][]) {
    if (isInternal(name) || value === undefined || value instanceof TreeNode) continue
    if (typeof value === 'function') {
      if (name.startsWith('on')) events.push(name)
    } else if (name === 'style') {
      addStyle(element, sent)
    } else {
      sent[transPropMap.get(name) ?? name] = sentValue(element, name)
    }
  }
  const children = sentChildren(element.elements ?? [])
  if (children.length > 0) sent.children = children
  if (events.length > 0) sent.events = events
  if (element.animations.length > 0) sent.animations = [...element.animations]
  if (element.dataTurn) sent['dataTurn'] = element.dataTurn.count
  // The data map sends its data after this description.
  element.dataMap?.initElement(element.id)
  return sent
}

/** The nodes that are shown, each in the form that the renderer reads. */
export function sentChildren(nodes: readonly TreeNode[]): (SentElement | SentView)[] {
  return nodes.map((node) => node.getConfig?.()).filter((config) => config !== undefined)
}

/** The value of a property in the form in which the renderer gets it. */
export function sentValue(element: RemElem, name: string): unknown {
  const value = element.get(name)
  // A property that was taken away is cleared on the page.
  if (value === undefined) return null
  if (name === 'value' && element.get('type') === 'password') return maskPassword(element, value)
  if (value instanceof Date) return shownDate(element, value)
  // In the phone's page both halves share memory. Lists and records are copied, so that neither changes those of the
  // other.
  return Array.isArray(value) || isPlainRecord(value) ? cloneObject(value) : value
}

/** A field shows the day and the hour of the session's time zone, also on a device in another one. */
function shownDate(element: RemElem, date: Date): Date | string {
  const { dateFormat } = (element.constructor as typeof RemElem).showingOf(element)
  return dateFormat ? element.app.locale.moment(date).format(dateFormat) : date
}

/** A password is never sent back to the page. The user sees a row of marks, as many as the field takes at most. */
function maskPassword(element: RemElem, value: unknown): unknown {
  if (value === null || value === '') return value
  const length = Number(element.get('maxLength'))
  return PASSWORD_MARK.repeat(length > 0 ? Math.min(length, LONGEST_MARK) : LONGEST_MARK)
}

function addStyle(element: RemElem, sent: SentElement): void {
  const style = styleEntries(element)
  if (!style) sent['style'] = element.style
  else if (Object.keys(style).length > 0) sent.s = sentStyle(element.app, style, true)
}

function isPlainRecord(value: unknown): boolean {
  return isRecord(value) && Object.getPrototypeOf(value) === Object.prototype
}
