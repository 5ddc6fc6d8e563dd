// The Material set.

import '../kit/shared'
import font from 'material-icons/iconfont/material-icons.woff2'
import { materialWidgets } from '../../../common/widgets/material'
import type { Client } from '../../widget'
import { addIconFont } from '../kit/iconFont'
import { installSet } from '../kit/set'
import { addSheet } from '../../browser/sheet'
import {
  installPopups,
  MDDialog,
  MDFooterLink,
  MDMenu,
  MDProgress,
  MDSnackBar,
  MDTableCell,
  MDTableRow,
  MDText,
} from './boxes'
import { MDInput, MDSlider, MDToggle } from './fields'
import { MDButton, MDFooterButton, MDListAction, MDListIcon } from './icons'
import css from './material.kit.scss?inline'
import {
  MDContent,
  MDDrawer,
  MDHeader,
  MDHeaderRow,
  MDLayout,
  MDLink,
  MDTab,
  MDTabBar,
  MDTabPanel,
} from './pages'

/**
 * Brings the sheet and the icon font into the page, then hands the widget classes to installSet
 * together with their table. The short notation makes each class name its key, so a class renamed
 * here is entered under another name.
 */
export function installMaterial(client: Client): void {
  addSheet(css)
  // The address is resolved against this module and not against the page, which may lie in another
  // folder.
  addIconFont('Material Icons', new URL(font, import.meta.url).href)
  installSet(client, { name: 'material' }, materialWidgets, {
    MDButton,
    MDContent,
    MDDialog,
    MDDrawer,
    MDFooterButton,
    MDFooterLink,
    MDHeader,
    MDHeaderRow,
    MDInput,
    MDLayout,
    MDLink,
    MDListAction,
    MDListIcon,
    MDMenu,
    MDProgress,
    MDSlider,
    MDSnackBar,
    MDTab,
    MDTabBar,
    MDTableCell,
    MDTableRow,
    MDTabPanel,
    MDText,
    MDToggle,
  })
  // Questions are no widgets of the table, so they are installed apart from the set.
  installPopups(client)
}
