// The groups of widgets, each on a page of its own.

import { Bars } from './bars'
import { BootstrapBoxes, BootstrapButtons, BootstrapFields, BootstrapPages } from './bootstrap'
import { Buttons } from './buttons'
import { Calls } from './calls'
import { Cards } from './cards'
import { Chat } from './chat'
import { Choices } from './choices'
import { BoxDialog, HintBox, PageDialog, PasswordPage } from './dialogs'
import { Dates, wheelGroups } from './dates'
import { Gauges, Pickers, Signatures } from './drawn'
import { Editors } from './editors'
import { Fields } from './fields'
import { Films } from './films'
import { keypadGroups } from './keypad'
import { Lists } from './lists'
import { LongList } from './longList'
import { MaterialBoxes, MaterialFields, MaterialPages } from './material'
import { Menu } from './menu'
import { Movement } from './movement'
import { Level, Navigation } from './navigation'
import { Panels } from './panels'
import { popupGroups } from './popups'
import { Tabs } from './rare'
import { Calendars, Charts, Kits, ServiceCharts } from './rich'
import { Services } from './services'
import { Slider } from './slider'
import { Sorting } from './sorting'
import { Switches } from './switches'
import { Texts } from './texts'

/**
 * A screen belongs to the gallery's groups only once it is listed here; importing it is not
 * enough. The three spreads flatten arrays of classes made by factories, so wheelGroups
 * contributes DateWheels and TimeWheels, and keypadGroups contributes Keypad and KeypadBeside,
 * without naming them here. HintBox, Level and PasswordPage stay out of this list and go into
 * openedScreens, because they are reached from another screen: PageDialog, for one, opens
 * PasswordPage. The const assertion makes the list readonly and keeps the individual class types.
 */
export const groups = [
  Bars,
  BootstrapBoxes,
  BootstrapButtons,
  BootstrapFields,
  BootstrapPages,
  Buttons,
  Calendars,
  Calls,
  Cards,
  Charts,
  Chat,
  Choices,
  Dates,
  Editors,
  Fields,
  Films,
  Gauges,
  Kits,
  Lists,
  LongList,
  MaterialBoxes,
  MaterialFields,
  MaterialPages,
  Menu,
  Movement,
  Navigation,
  Panels,
  Pickers,
  PageDialog,
  BoxDialog,
  ServiceCharts,
  Services,
  Signatures,
  Slider,
  Sorting,
  Switches,
  Tabs,
  Texts,
  ...popupGroups,
  ...wheelGroups,
  ...keypadGroups,
] as const

/** Screens that the groups open. */
export const openedScreens = [HintBox, Level, PasswordPage] as const
