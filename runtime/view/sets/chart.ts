/*
 * Builds two chart widgets: the key `chartJs` becomes `chart`, and `googleCharts` becomes
 * `serviceChart`.
 */
import { chartWidgets } from '../../../common/widgets/chart'
import { widgetSet } from './widgetSet'

export const { chartJs: chart, googleCharts: serviceChart } = widgetSet(chartWidgets)
