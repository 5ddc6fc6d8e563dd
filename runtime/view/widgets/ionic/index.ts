// The mobile widgets by the names that descriptions use.

import { mobileWidgets } from '../../../../common/widgetTable'
import { fromRows } from '../fromRows'
import { IonAutoComplete } from './autoComplete'
import { IonDateTime } from './dateTime'
import { IonGrid } from './grid'
import { IonInput } from './input'
import { IonList } from './list'
import { IonMenu, IonSplitPane } from './menu'
import { IonNavBar } from './navBar'
import { IonNavController } from './navController'
import { IonRange, IonSegment, IonSegmentButton, IonSwipe, IonTab, IonTabs } from './rare'
import { IonSearchbar } from './searchbar'
import { IonSelect } from './select'
import { IonCheckbox, IonRadio, IonToggle } from './switches'

export {
  IonCheckbox,
  IonAutoComplete,
  IonDateTime,
  IonGrid,
  IonInput,
  IonList,
  IonMenu,
  IonNavBar,
  IonNavController,
  IonRadio,
  IonRange,
  IonSearchbar,
  IonSegment,
  IonSegmentButton,
  IonSelect,
  IonSplitPane,
  IonSwipe,
  IonTab,
  IonTabs,
  IonToggle,
}

export const mobileClasses = {
  ...fromRows(mobileWidgets),
  IonCheckbox,
  IonAutoComplete,
  IonDateTime,
  IonGrid,
  IonInput,
  IonList,
  IonMenu,
  IonNavBar,
  IonNavController,
  IonRadio,
  IonRange,
  IonSearchbar,
  IonSegment,
  IonSegmentButton,
  IonSelect,
  IonSplitPane,
  IonSwipe,
  IonTab,
  IonTabs,
  IonToggle,
}
