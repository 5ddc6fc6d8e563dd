/*
 * Takes five design functions from the panel table, whose keys have no prefix.
 */
import { panelWidgets } from '../../../common/widgets/panels'
import { widgetSet } from './widgetSet'

export const { appBanner, menuItem, menuList, redSpan, splitView } = widgetSet(panelWidgets)
