// The groups of widgets, each on a page of its own.

import { Bars } from './bars'
import { Buttons } from './buttons'
import { BoxDialog, HintBox, PageDialog, PasswordPage } from './dialogs'
import { Lists } from './lists'
import { Menu } from './menu'
import { Level, Navigation } from './navigation'
import { popupGroups } from './popups'
import { Slider } from './slider'
import { Texts } from './texts'

export const groups = [
  Bars,
  Buttons,
  Lists,
  Menu,
  Navigation,
  PageDialog,
  BoxDialog,
  Slider,
  Texts,
  ...popupGroups,
] as const

/** What the groups open. */
export const openedScreens = [HintBox, Level, PasswordPage] as const
