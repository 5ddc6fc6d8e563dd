// Stands in the place of a widget whose script the network holds back. So people can use the rest of the page, and the
// widget comes as soon as its script does.

import type { ClientObject } from '../commands/clientObject'
import type { ElementDescription } from './description'
import { Element } from './element'
import { moveNodes } from './siblings'
import { View } from '../view'

/** Children are in the place at once, and move to the widget. */
const OF_CHILDREN: ReadonlySet<string> = new Set(['insertBefore', 'removeChild'])

export class ComingWidget extends Element {
  private readonly kept: ((target: ClientObject) => void)[] = []
  /** Ends when the widget has come. */
  arrival: Promise<void> | undefined

  override build(description: ElementDescription): void {
    super.build(description)
    this.arrival = this.giveWay(description).catch((error: unknown) =>
      console.error('A late widget is missing:', error),
    )
  }

  protected override createNode(): HTMLElement {
    return document.createElement('div')
  }

  /** Keeps a command for the widget. `run`: runs it with the one or the other. */
  take(command: string, run: (target: ClientObject) => void): void {
    const isOfChildren = OF_CHILDREN.has(command)
    if (isOfChildren || command === 'updateElement') run(this)
    if (!isOfChildren) this.kept.push(run)
  }

  private async giveWay(description: ElementDescription): Promise<void> {
    const { client, id } = this
    const name = description.class ?? description.c ?? ''
    await client.widgets.load(client, name)
    if (!client.widgets.get(name)) throw new Error(`Class ${name} not found`)
    // What is inside a late widget is built for it.
    if (this.parent instanceof ComingWidget) await this.parent.arrival
    if (client.eleMap.get(id) !== this) return
    moveNodes(() => this.replace(description))
  }

  private replace(description: ElementDescription): void {
    const { parent, elements = [] } = this
    const siblings = parent.elements!
    const next = siblings[siblings.indexOf(this) + 1]
    this.elements = undefined
    this.close(true)
    parent.elements = siblings.filter((sibling) => sibling !== this)
    // The files that it names were asked for with the page.
    const child = { ...description, children: undefined, req: undefined }
    const widget = parent.insertBefore({ child, sib: next?.id ?? null }) as Element
    for (const element of elements) {
      element.parent = widget
      if (element instanceof View) element.domObj = widget.domObj
      ;(widget.elements ??= []).push(element)
      for (const node of element.rootNodes()) widget.appendChildObject(element, node)
    }
    for (const run of this.kept) run(widget)
  }
}
