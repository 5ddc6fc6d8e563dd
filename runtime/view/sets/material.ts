/*
 * Offers the widgets of the material table as design functions, named without their "MD".
 */
import { materialWidgets } from '../../../common/widgets/material'
import { widgetSet } from './widgetSet'

export const material = widgetSet(materialWidgets, 'MD')
