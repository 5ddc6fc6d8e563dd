// The key that presses a widget from anywhere in its view, for example "ENTER" or "CTRL-S".

import { plainText } from '../../../common/texts'
import type { PropertySet } from '../../element/description'
import type { Element } from '../../element/element'

/** Key names are compared in upper case. */
export function takeCommandKey(element: Element, props: PropertySet): void {
  if (props.cmdKey === undefined) return
  element.cmdKey = props.cmdKey === null ? undefined : plainText(props.cmdKey).toUpperCase()
  delete props.cmdKey
}

export function setCommandKey(element: Element, value: unknown): void {
  element.cmdKey = value === null ? undefined : plainText(value).toUpperCase()
}
