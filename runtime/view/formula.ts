// Makes a property follow another object.

import type { ObjectChange, ObservedObject } from './observer'
import type { RemElem } from './remElem'

export function observeFormula(
  element: RemElem,
  name: string,
  object: ObservedObject,
  property: string,
  formula: () => unknown,
): void {
  const { observer } = element.app.application
  const follow = (changes: ObjectChange[]): void => {
    if (changes.some((change) => change.name === property)) element.set(name, formula())
  }
  observer.observe(object, follow)
  // The object may live longer than the element, so the formula ends with the element.
  const endings = (element.endings ??= [])
  endings.push(() => observer.unobserve(object, follow))
}
