// The groups of widgets, each on a page of its own.

import { Bars } from './bars'
import { Buttons } from './buttons'
import { Lists } from './lists'
import { Menu } from './menu'
import { Navigation } from './navigation'
import { popupGroups } from './popups'
import { Slider } from './slider'
import { Texts } from './texts'

export const groups = [Bars, Buttons, Lists, Menu, Navigation, Slider, Texts, ...popupGroups] as const
