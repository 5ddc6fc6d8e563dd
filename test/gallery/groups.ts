// The groups of widgets, each on a page of its own.

import { Buttons } from './buttons'
import { Lists } from './lists'
import { Menu } from './menu'
import { Texts } from './texts'

export const groups = [Buttons, Lists, Menu, Texts] as const
