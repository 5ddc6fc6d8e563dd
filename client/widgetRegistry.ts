// Widget classes by the name that element descriptions use.

import type { ElementDescription } from './description'
import type { Element, ElementParent } from './element/element'
import type { View } from './view'

export type WidgetClass = new (description: ElementDescription, parent: ElementParent, view: View) => Element

export class WidgetRegistry {
  private readonly classes = new Map<string, WidgetClass>()

  /** A later class of the same name replaces the earlier one. */
  register(name: string, widget: WidgetClass): void {
    this.classes.set(name, widget)
  }

  get(name: string | undefined): WidgetClass | undefined {
    return name === undefined ? undefined : this.classes.get(name)
  }
}
