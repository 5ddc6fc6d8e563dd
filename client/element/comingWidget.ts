// Stands in the place of a widget whose script the network holds back. So people can use the rest of the page, and the
// widget comes as soon as its script does.

import type { ElementDescription, PropertySet } from './description'
import { Element } from './element'

export class ComingWidget extends Element {
  /** What the app has set so far, in its order. */
  private readonly given: PropertySet[] = []

  override build(description: ElementDescription): void {
    super.build(description)
    const { client } = this
    const name = description.class ?? description.c ?? ''
    client.widgets.load(client, name).then(
      () => this.giveWay(),
      (error: unknown) => console.error(`The widget ${name} can't be shown:`, error),
    )
  }

  protected override createNode(): HTMLElement {
    return document.createElement('div')
  }

  override takeProperties(given: PropertySet): void {
    super.takeProperties(given)
    this.given.push(given)
  }

  private giveWay(): void {
    const { client, parent, id } = this
    // One with children stays, since the widget would only know them as they were at first.
    if (client.eleMap.get(id) !== this || this.ne() > 0) return
    const siblings = parent.elements!
    const next = siblings[siblings.indexOf(this) + 1]
    const [description, ...changes] = this.given
    this.close(true)
    parent.elements = siblings.filter((sibling) => sibling !== this)
    // The files that it names were asked for with the page.
    const child = { ...description, id, req: undefined }
    const widget = parent.insertBefore({ child, sib: next?.id ?? null })
    for (const change of changes) if (widget instanceof Element) widget.takeProperties(change)
  }
}
