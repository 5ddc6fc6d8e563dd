// Finds widget classes by the names that descriptions of elements use.

import type { Client } from './client'
import type { ElementDescription } from './element/description'
import type { Element, ElementParent } from './element/element'
import { loadScripts } from '../common/lostScripts'
import type { View } from './view'

export type WidgetClass = new (description: ElementDescription, parent: ElementParent, view: View) => Element

/** Adds widgets to a renderer, and whatever belongs to them, such as popups and hooks of the device. */
export type WidgetSet = (client: Client) => void

export class WidgetRegistry {
  private readonly classes = new Map<string, WidgetClass>()
  private readonly later = new Map<string, () => Promise<WidgetSet>>()
  private readonly installed = new Set<WidgetSet>()
  /** Widgets whose sets are on their way. */
  private readonly coming = new Map<string, Promise<void>>()
  /** Finds the set of any other widget. */
  others?: (name: string) => Promise<WidgetSet>

  /** `standIn`: takes the place of a widget whose set the network holds back. */
  constructor(private readonly standIn: WidgetClass) {}

  /** A later class of the same name replaces the earlier one. */
  register(name: string, widget: WidgetClass): void {
    this.classes.set(name, widget)
  }

  get(name: string | undefined): WidgetClass | undefined {
    return name === undefined ? undefined : this.classes.get(name)
  }

  /** The class that a new element gets. */
  classFor(name: string | undefined): WidgetClass | undefined {
    return this.get(name) ?? (this.coming.has(name ?? '') ? this.standIn : undefined)
  }

  /** Names widgets that aren't loaded yet. The first screen with one of them loads the whole set. */
  registerLater(names: readonly string[], load: () => Promise<WidgetSet>): void {
    for (const name of names) this.later.set(name, load)
  }

  /** Whether the widget's set still has to be loaded. */
  isMissing(name: unknown): name is string {
    return (
      typeof name === 'string' && !this.classes.has(name) && (this.later.has(name) || Boolean(this.others))
    )
  }

  /** Resolves when the widget is there. */
  load(client: Client, name: string): Promise<void> {
    const known = this.coming.get(name)
    if (known) return known
    const arrival = this.install(client, name).finally(() => this.coming.delete(name))
    this.coming.set(name, arrival)
    return arrival
  }

  /** Each widget of a screen asks for its set, which is installed once. */
  private async install(client: Client, name: string): Promise<void> {
    // The screen that needs the widget can't be shown without it.
    const install = await loadScripts(this.later.get(name) ?? (() => this.others!(name)))
    if (this.installed.has(install)) return
    install(client)
    this.installed.add(install)
  }
}
