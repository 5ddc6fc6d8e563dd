/** What a chart can be: the widget takes these words, and the application lists them for choices. */
export const CHART_TYPES = [
  'line',
  'bar',
  'horizontalBar',
  'radar',
  'polarArea',
  'pie',
  'doughnut',
  /** Rows are x, y, the radius and a group. */
  'bubble',
  /** Rows are x, y and a group. */
  'scatter',
] as const

/** Of the service's charts, where a screen asks for no other. A page can only have one. */
export const CHART_SERVICE_VERSION = '45'
