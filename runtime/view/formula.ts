// Makes a property follow another object.

import { compareValues } from '../../common/values'
import type { ObjectChange, ObservedObject } from './observer'
import type { RemElem } from './remElem'

/** The object may live longer than the element, so the formula ends with the element. An element may come back. */
export interface Formula {
  begin: () => void
  end: () => void
}

export function observeFormula(
  element: RemElem,
  name: string,
  object: ObservedObject,
  property: string,
  formula: () => unknown,
): void {
  const { observer } = element.app.application
  const read = (): unknown => Reflect.get(object, property)
  let known = read()
  const follow = (): void => {
    known = read()
    element.set(name, formula())
  }
  const onChange = (changes: ObjectChange[]): void => {
    if (changes.some((change) => change.name === property)) follow()
  }
  const begin = (): void => {
    observer.observe(object, onChange)
    if (!compareValues(read(), known)) follow()
  }
  begin()
  ;(element.formulas ??= []).push({ begin, end: () => observer.unobserve(object, onChange) })
}
