// Charts.

import '../kit/shared'
import { chartWidgets } from '../../../common/widgets/chart'
import type { Client } from '../../widget'
import { registerRows } from '../kit/tableWidgets'
import { ChartWidget } from './chart'
import { GoogleCharts } from './serviceChart'

export function installCharts(client: Client): void {
  // Both kinds are registered at once, but each loads the library that draws it only when needed.
  registerRows(client, chartWidgets, { ChartJs: ChartWidget, GoogleCharts })
}
