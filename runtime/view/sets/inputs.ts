/*
 * Builds four input widgets; `switch` has to be renamed, since a reserved word can't name a
 * constant.
 */
import { inputWidgets } from '../../../common/widgets/inputs'
import { widgetSet } from './widgetSet'

export const { clockPicker, colorPicker, noUiSlider: slider, switch: switchButton } = widgetSet(inputWidgets)
