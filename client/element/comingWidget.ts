// Stands in the place of a widget whose script the network holds back. So people can use the rest of the page, and the
// widget comes as soon as its script does.

import type { ClientObject } from '../commands/clientObject'
import type { ElementDescription } from './description'
import { Element } from './element'
import type { TreeNode } from './element'
import { moveNodes } from './siblings'

/** Children are in the place at once, and move to the widget. */
const OF_CHILDREN: ReadonlySet<string> = new Set(['insertBefore', 'removeChild'])

export class ComingWidget extends Element {
  private description!: ElementDescription
  private readonly kept: ((target: ClientObject) => void)[] = []
  /** Ends when the widget has come. */
  arrival: Promise<void> | undefined

  override build(description: ElementDescription): void {
    this.description = description
    super.build(description)
    this.arrival = this.giveWay().catch((error: unknown) => console.error('A late widget is missing:', error))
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

  get widgetName(): string {
    return this.description.class ?? this.description.c ?? ''
  }

  private async giveWay(): Promise<void> {
    const { client, id, widgetName: name } = this
    await client.widgets.load(client, name)
    if (!client.widgets.get(name)) throw new Error(`Class ${name} not found`)
    // A late widget around this one brings it along.
    if (this.parent instanceof ComingWidget) await this.parent.arrival
    if (client.eleMap.get(id) === this) moveNodes(() => this.replace())
  }

  private replace(): void {
    const { parent } = this
    const siblings = parent.elements!
    const next = siblings[siblings.indexOf(this) + 1]
    parent.elements = siblings.filter((sibling) => sibling !== this)
    const late = this.lateWidgets()
    parent.insertBefore({ child: this.describe(), sib: next?.id ?? null })
    this.close(true)
    for (const { id, kept } of late) for (const run of kept) run(this.client.eleMap.get(id)!)
  }

  /** This one and those inside that come with it. */
  private lateWidgets(): ComingWidget[] {
    return [this, ...(this.elements ?? []).flatMap((child) => (hasCome(child) ? child.lateWidgets() : []))]
  }

  /** As the widget is built. Children that are there already only have their id. */
  private describe(): ElementDescription {
    const children = this.elements?.map((child) => (hasCome(child) ? child.describe() : { id: child.id }))
    // The files that it names were asked for with the page.
    return { ...this.description, children, req: undefined }
  }
}

function hasCome(child: TreeNode): child is ComingWidget {
  return child instanceof ComingWidget && child.client.widgets.get(child.widgetName) !== undefined
}
