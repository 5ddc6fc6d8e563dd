// The parts that all fields of the mobile widgets have in common.

import type { Colour } from '../../../../common/widgetTable'
import type { RemElem } from '../../remElem'

export interface FieldProperties {
  /** The name of the field. People who don't see the page hear it even where it is hidden. */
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
