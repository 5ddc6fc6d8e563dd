// The groups of widgets, each on a page of its own.

import { Buttons } from './buttons'
import { Texts } from './texts'

export const groups = [Buttons, Texts] as const
