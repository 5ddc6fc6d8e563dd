// The places around and in a widget that take others.

import type { Client } from '../../client'
import type { Element } from '../../element/element'
import { isElement, nodeIdOf } from '../nodes'
import type { AcceptedSides } from './planMode'

/** A part of a widget that takes others. */
interface Zone {
  readonly id?: string
  /** The widget's own body. */
  readonly self?: boolean
  readonly tag?: string
  readonly class?: string
  readonly style?: Readonly<Record<string, string>>
}

const WRAPPER = 'plan_drop_target_parent'
/** On a widget that takes parts: the name of its own zone. */
export const ZONES = 'plan_drop_target_sub_main'
/** A widget that others can be put onto. */
export const WIDGET = 'plan_drop_target_main'
const SIDES = [
  ['top', 'u', 'up'],
  ['left', 'l', 'left'],
  ['right', 'r', 'right'],
  ['bottom', 'd', 'down'],
] as const
const OWN_CLASSES = [WIDGET, 'plan_drop_target_main_layout', 'plan_layout_container']

/** What the editor has changed on a node, and how it was before. */
const positions = new WeakMap<HTMLElement, string>()

export function isWrapper(node: HTMLElement): boolean {
  return node.classList.contains(WRAPPER)
}

/** The node around a widget that also holds the targets at its sides. The widget may have left it. */
export function wrapperOf({ id, ownerDocument: page }: HTMLElement): HTMLElement | null {
  return page.querySelector<HTMLElement>(`.${WRAPPER}[data-of="${CSS.escape(id)}"]`)
}

export function sideTargets(page: Document, id: string): [keyof AcceptedSides, HTMLElement][] {
  const targets: [keyof AcceptedSides, string][] = [
    ...SIDES.map(([side, letter]) => [side, `pl_d_${letter}_${id}`] as [keyof AcceptedSides, string]),
    ['self', nodeIdOf(id)],
  ]
  return targets.flatMap(([side, name]) => {
    const node = page.getElementById(name)
    return node ? [[side, node]] : []
  })
}

export function isRowOrColumn(element: Element): boolean {
  return 'layout' in element && (element.layout === 'horizontal' || element.layout === 'vertical')
}

export function addDropTargets(element: Element): void {
  const { domObj, design, id } = element
  if (!domObj.isConnected || wrapperOf(domObj)) return
  const accepted = design?.acceptedDropTargets as AcceptedSides | undefined
  const sides = SIDES.filter(([side]) => !accepted || accepted[side])
  if (sides.length > 0) {
    const page = domObj.ownerDocument
    const wrapper = page.createElement('div')
    wrapper.className = WRAPPER
    wrapper.dataset.of = domObj.id
    domObj.replaceWith(wrapper)
    const [before, after] = [new Set(['top', 'left']), new Set(['right', 'bottom'])].map((names) =>
      sides.flatMap(([side, letter, word]) => {
        if (!names.has(side)) return []
        const target = page.createElement('div')
        target.id = `pl_d_${letter}_${id}`
        target.className = `plan_drop_target_${word}`
        return [target]
      }),
    )
    wrapper.append(...before!, domObj, ...after!)
    if (isRowOrColumn(element)) domObj.classList.add('plan_layout_container')
  }
  const isWidget = design?.widgetLevel === 1
  if (!accepted || accepted.self) {
    domObj.classList.add(isWidget ? WIDGET : 'plan_drop_target_main_layout')
    if (isWidget) domObj.draggable = true
  }
  if (isWidget && domObj.ownerDocument.defaultView!.getComputedStyle(domObj).position === 'static') {
    positions.set(domObj, domObj.style.position)
    domObj.style.position = 'relative'
  }
}

export function addDropZones({ domObj, design, id }: Element): void {
  const zones = design?.planDropZones as readonly Zone[] | undefined
  if (!zones) return
  for (const old of domObj.querySelectorAll('.plan_drop_target_sub')) old.remove()
  domObj.setAttribute(ZONES, '')
  for (const zone of zones) {
    if (zone.self) {
      domObj.setAttribute(ZONES, zone.id ?? 'zone_main')
      continue
    }
    const box = domObj.ownerDocument.createElement(zone.tag ?? 'div')
    box.id = `sdr_${zone.id}___${id}`
    box.className = ['plan_drop_target_sub', zone.class].filter(Boolean).join(' ')
    Object.assign(box.style, zone.style)
    domObj.append(box)
  }
}

/** Takes away all that this file has added to the screens, and the environment's marks. It sets them again when it needs them. */
export function removeDecorations({ root, eleMap }: Client): void {
  for (const element of eleMap.values()) if (isElement(element)) element.design = undefined
  for (const target of root.querySelectorAll('[id^="pl_d_"], .plan_drop_target_sub')) target.remove()
  // A widget may stand in another one, so the outer wrappers go last.
  for (const wrapper of [...root.querySelectorAll(`.${WRAPPER}`)].toReversed())
    wrapper.replaceWith(...wrapper.childNodes)
  for (const node of root.querySelectorAll<HTMLElement>(
    '[data-widget], [data-subwidget], [class*="plan_"]',
  )) {
    node.classList.remove(...OWN_CLASSES)
    for (const name of ['data-widget', 'data-subwidget', 'data-widget-action', 'draggable', ZONES])
      node.removeAttribute(name)
    const position = positions.get(node)
    if (position !== undefined) node.style.position = position
    positions.delete(node)
  }
}
