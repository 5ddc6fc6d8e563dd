// Selects widgets in plan mode: the outer one first, then with each click a part of what is selected.

import type { Client } from '../../client'

const SELECTED = 'widget-selected'
/** The widget that holds the selected part. */
const HOLDER = 'subwidget-selected'
/** A selected widget shows an icon in its middle, and needs a place of its own for that. */
const RELATIVE = 'widget-selected-relative'
const ANY = '[data-widget="1"], [data-subwidget]'

/** Gives the node of the widget, or nothing where there is neither a widget nor a screen. */
export function selectWidget(client: Client, clicked: HTMLElement): HTMLElement | 'screen' | undefined {
  const target = clicked.id.startsWith('sdr_') ? clicked.parentElement! : clicked
  let widget = target.closest<HTMLElement>(ANY)
  if (!widget?.id) {
    if (!client.root.contains(target)) return undefined
    clear(client, SELECTED, HOLDER)
    return 'screen'
  }
  // A second click on a part means what is around it.
  if (widget.dataset.widget !== '1' && widget.classList.contains(SELECTED))
    widget = widget.parentElement?.closest<HTMLElement>(ANY) ?? widget
  clear(client, SELECTED, HOLDER, RELATIVE)
  widget.classList.add(SELECTED)
  const { position } = widget.ownerDocument.defaultView!.getComputedStyle(widget)
  if (widget.hasAttribute('data-widget-action') && position === 'static') widget.classList.add(RELATIVE)
  if (widget.dataset.subwidget) widget.parentElement?.closest('[data-widget="1"]')?.classList.add(HOLDER)
  return widget
}

function clear({ root }: Client, ...names: string[]): void {
  for (const name of names) for (const node of root.querySelectorAll(`.${name}`)) node.classList.remove(name)
}
