// What all fields of the mobile widgets have around them.

import type { Colour } from '../../../../common/widgetTable'
import type { RemElem } from '../../remElem'

export interface FieldProperties {
  /** Says what the field is, also where it is hidden: to those who don't see the page. */
  label?: string | null
  labelPosition?: 'fixed' | 'stacked' | 'floating' | 'hidden' | null
  /** Of the label. */
  color?: Colour | null
  /** Shows a button that empties the field. */
  clear?: boolean
  placeholder?: string
}

export type WithField<Widget extends typeof RemElem> = Omit<Widget, 'prototype'> &
  (new (...parameters: ConstructorParameters<Widget>) => InstanceType<Widget> & FieldProperties)
