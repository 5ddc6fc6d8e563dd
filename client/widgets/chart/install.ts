// Charts.

import '../kit/shared'
import type { Client } from '../../widget'
import { ChartWidget } from './chart'

export function installCharts({ widgets }: Client): void {
  widgets.register('ChartJs', ChartWidget)
}
