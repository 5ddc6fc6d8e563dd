// The mobile widgets by the names that descriptions use.

import { mobileWidgets } from '../../../../common/widgetTable'
import { fromRows } from '../fromRows'
import { IonAutoComplete } from './autoComplete'
import { IonGrid } from './grid'
import { IonInput } from './input'
import { IonList } from './list'
import { IonMenu, IonSplitPane } from './menu'
import { IonNavBar } from './navBar'
import { IonNavController } from './navController'
import { IonSwipe, IonTab, IonTabs } from './rare'
import { IonSelect } from './select'

/**
 * Only widgets with a class of their own are named here. The rest can be had through
 * `mobileClasses` alone.
 */
export {
  IonAutoComplete,
  IonGrid,
  IonInput,
  IonList,
  IonMenu,
  IonNavBar,
  IonNavController,
  IonSelect,
  IonSplitPane,
  IonSwipe,
  IonTab,
  IonTabs,
}

/**
 * The spread has to come first: where a class below has the same name as one made from the table,
 * the later entry wins. With the order reversed, `IonGrid` would lose `navigation`, and `IonList`
 * its `refreshCompleted`.
 */
export const mobileClasses = {
  ...fromRows(mobileWidgets),
  IonAutoComplete,
  IonGrid,
  IonInput,
  IonList,
  IonMenu,
  IonNavBar,
  IonNavController,
  IonSelect,
  IonSplitPane,
  IonSwipe,
  IonTab,
  IonTabs,
}
