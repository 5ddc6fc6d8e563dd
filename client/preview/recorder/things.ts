// Names what somebody has touched in the app, and finds it again in a later run of it.

import type { Client } from '../../client'
import { elementOf, isInPopup, namedNode } from '../../viewEditor/nodes'
import { sessionOf } from '../panel/session'
import type { Thing } from './walk'

/** What reacts to people. A tap on the picture of a button is a tap on the button. */
export const REACTING =
  '[click-delay], button, a, input, select, textarea, label, [role=button], [role=radio], [role=option], [role=checkbox]'
const POPUPS = '.alert-wrapper, .popover-content, .action-sheet-container, .picker-wrapper, [role=dialog]'
const TITLES = '.toolbar-title, h1'
export const POPUP = 'popup'
const LONGEST = 60

/** `node`: a node of the app's page. */
export function describe(client: Client, node: HTMLElement): Thing | undefined {
  const touched = node.closest<HTMLElement>(REACTING) ?? node
  const place = placeOf(client, touched)
  if (place === undefined) return undefined
  const thing: Thing = { place, kind: touched.localName, text: textOf(touched) }
  const alike = findAll(client, thing)
  if (alike.length > 1) {
    const row = rowOf(touched, alike)
    if (row !== thing.text) thing.row = row
  }
  const index = findAll(client, thing).indexOf(touched)
  return index > 0 ? { ...thing, index } : thing
}

/** All that is shown and fits the description. */
export function findAll(client: Client, { place, kind, text, row }: Thing): HTMLElement[] {
  const alike = candidates(client, place, kind).filter((node) => textOf(node) === text)
  return row === undefined ? alike : alike.filter((node) => rowOf(node, alike) === row)
}

/** What people read first around it, as far as nothing else that looks the same stands there. */
function rowOf(node: HTMLElement, alike: readonly HTMLElement[]): string {
  let row = node
  while (row.parentElement && !alike.some((other) => other !== node && row.parentElement!.contains(other)))
    row = row.parentElement
  return firstLine(row)
}

/** An element of the app, or what the user is being asked, with its id in the session. */
export interface Tested {
  readonly id: string
  readonly node: HTMLElement
}

export function elementAt(client: Client, node: HTMLElement): Tested | undefined {
  const element = elementOf(client, namedNode(node))
  if (element) return { id: element.id, node: element.domObj }
  const popup = node.closest<HTMLElement>(POPUPS)
  return popup ? { id: POPUP, node: popup } : undefined
}

/** What it says may change. So it is named by its place alone. */
export function describeElement(client: Client, { id, node }: Tested): Thing {
  const place = id === POPUP ? POPUP : (placeOf(client, node) ?? '')
  const index = shownAt(client, place).findIndex((other) => other.id === id)
  return { place, kind: 'element', text: '', ...(index > 0 && { index }) }
}

export function isSame(one: Thing, other: Thing): boolean {
  return one.place === other.place && one.kind === other.kind && one.index === other.index
}

export function findElement(client: Client, { place, index = 0 }: Thing): Tested | undefined {
  return shownAt(client, place)[index]
}

export function markNode(node: HTMLElement, border: string): void {
  node.animate([{ outline: border }, { outline: border }, { outline: 'none' }], 1500)
}

/** What stands at its place now. */
export function readThere(client: Client, { place, kind }: Thing): string[] {
  return [...new Set(candidates(client, place, kind).map(textOf))].filter((text) => text !== '')
}

/** What people read first of all: what a popup says, or the title of the screen. */
export function readSight({ root }: Client): string {
  const page = root.ownerDocument
  const lastOf = (selector: string): HTMLElement | undefined =>
    [...page.querySelectorAll<HTMLElement>(selector)].findLast(isShown)
  const shown = lastOf(POPUPS) ?? lastOf(TITLES)
  return shown ? withoutDigits(shown.innerText).slice(0, 2 * LONGEST) : ''
}

export function isShown(node: HTMLElement): boolean {
  return node.getClientRects().length > 0 && getComputedStyle(node).visibility !== 'hidden'
}

function candidates(client: Client, place: string, kind: string): HTMLElement[] {
  const around = place === POPUP ? popups(client) : elementsAt(client, place).map(({ node }) => node)
  const found = around.flatMap((node) => [node, ...node.querySelectorAll<HTMLElement>(kind)])
  return [...new Set(found)].filter(
    (node) => node.localName === kind && isShown(node) && placeOf(client, node) === place,
  )
}

/** Only the popup on top can be touched. */
function popups({ root }: Client): HTMLElement[] {
  return [...root.ownerDocument.querySelectorAll<HTMLElement>(POPUPS)].filter(isShown).slice(-1)
}

function shownAt(client: Client, place: string): Tested[] {
  if (place === POPUP) return popups(client).map((node) => ({ id: POPUP, node }))
  return elementsAt(client, place).filter(({ node }) => isShown(node))
}

function elementsAt(client: Client, place: string): Tested[] {
  const found: Tested[] = []
  for (const { id, pid } of sessionOf(client)?.eleMap.values() ?? []) {
    const object = pid === place ? client.eleMap.get(id) : undefined
    if (object && 'domObj' in object) found.push({ id, node: object.domObj as HTMLElement })
  }
  return found
}

function placeOf(client: Client, node: HTMLElement): string | undefined {
  const element = elementOf(client, namedNode(node))
  if (element) return sessionOf(client)?.eleMap.get(element.id)?.pid
  return isInPopup(client, node) || node.closest(POPUPS) ? POPUP : undefined
}

/** The first line that people read on it. */
function textOf(node: HTMLElement): string {
  const { title, ariaLabel } = node
  const hint = (node as Partial<HTMLInputElement>).placeholder
  return (ariaLabel || title || hint || firstLine(node)).slice(0, LONGEST)
}

function firstLine(node: HTMLElement): string {
  // Pictures have no text.
  const lines = ((node as Partial<HTMLElement>).innerText ?? '').split('\n').map(withoutDigits)
  return lines.find((line) => line !== '')?.slice(0, LONGEST) ?? ''
}

/** A number alone is a key or a day, and says which. */
function withoutDigits(text: string): string {
  if (/^\s*\d{1,2}\s*$/.test(text)) return text.trim()
  return text.replace(/\d+/g, '').replace(/\s+/g, ' ').trim()
}
