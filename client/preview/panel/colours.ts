// Colours for designs and style sheets. They can also be dragged into the options of a widget.

import { addSheet } from '../../browser/sheet'
import { makeWorkbench } from '../../colours/workbench/workbench'
import css from '../../colours/workbench/workbench.scss?inline'
import type { Tool } from './panel'

export const colours: Tool = {
  title: 'Colours',
  open(place) {
    const [details, summary] = [document.createElement('details'), document.createElement('summary')]
    summary.textContent = 'Mix and collect'
    details.append(summary)
    details.addEventListener(
      'toggle',
      () => {
        addSheet(css)
        details.append(makeWorkbench())
      },
      { once: true },
    )
    place.append(details)
  },
}
