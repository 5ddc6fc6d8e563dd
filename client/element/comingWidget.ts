// Stands in the place of a widget whose script the network holds back. So people can use the rest of the page, and the
// widget comes as soon as its script does.

import type { ClientObject } from '../commands/clientObject'
import type { ElementDescription } from './description'
import { Element } from './element'

/** What the place itself can show. */
const OWN: ReadonlySet<string> = new Set(['updateElement', 'insertBefore', 'removeChild'])

export class ComingWidget extends Element {
  private readonly kept: ((target: ClientObject) => void)[] = []

  override build(description: ElementDescription): void {
    super.build(description)
    this.giveWay(description).catch((error: unknown) => console.error('A late widget is missing:', error))
  }

  protected override createNode(): HTMLElement {
    return document.createElement('div')
  }

  /** Keeps a command for the widget. `run`: runs it with the one or the other. */
  take(command: string, run: (target: ClientObject) => void): void {
    if (OWN.has(command)) run(this)
    this.kept.push(run)
  }

  private async giveWay(description: ElementDescription): Promise<void> {
    const { client, parent, id } = this
    const name = description.class ?? description.c ?? ''
    await client.widgets.load(client, name)
    if (!client.widgets.get(name)) throw new Error(`Class ${name} not found`)
    // One with children stays, since the widget would only know them as they were at first.
    if (client.eleMap.get(id) !== this || this.ne() > 0) return
    const siblings = parent.elements!
    const next = siblings[siblings.indexOf(this) + 1]
    this.close(true)
    parent.elements = siblings.filter((sibling) => sibling !== this)
    // The files that it names were asked for with the page.
    const child = { ...description, req: undefined }
    const widget = parent.insertBefore({ child, sib: next?.id ?? null })
    for (const run of this.kept) run(widget!)
  }
}
