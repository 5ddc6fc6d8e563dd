// A chart that a service outside draws is edited in that service's own dialog.

import { plainText } from '../../../common/texts'
import { CHART_SERVICE_VERSION } from '../../../common/widgets/chartTypes'
import type { EditedWidget } from './widgetEditors'

interface Dialog {
  openDialog(chart: object, options: object): void
  closeDialog(): void
  getChartWrapper(): { getChartType(): string; getOptions(): object }
}

/** What we use of the service's library. */
interface Service {
  readonly charts: { load(version: string, what: object): void; setOnLoadCallback(ready: () => void): void }
  readonly visualization: {
    readonly ChartEditor: new () => Dialog
    readonly events: { addListener(target: object, event: string, hear: () => void): void }
  }
}

/**
 * The constructor only asks for the library. The dialog opens later, in the load callback, so
 * leave() has to work both before and after that moment.
 */
export class ServiceDialog {
  private dialog: Dialog | undefined
  private isLeft = false

  /** Does nothing while nothing is drawn yet. */
  constructor({ element, propertyOf, change }: Omit<EditedWidget, 'refresh'>, window: Window) {
    const { component } = element as unknown as { component: { current?: { wrapper?: object } } }
    const chart = component.current?.wrapper
    const { google } = window as { google?: Service }
    if (!chart || !google) return
    const version = plainText(propertyOf('version') ?? CHART_SERVICE_VERSION)
    google.charts.load(version, { packages: ['charteditor'] })
    // The editor class comes with the 'charteditor' package, so it can't be constructed before
    // this callback runs.
    google.charts.setOnLoadCallback(() => {
      // Loading can't be cancelled. If the panel was left meanwhile, no dialog may open, since
      // leave() has already run and nobody would close it.
      if (this.isLeft) return
      const dialog = new google.visualization.ChartEditor()
      // Nothing is sent while the dialog is in use. On 'ok' the type and the options go out as two
      // separate changes, the options as JSON text.
      google.visualization.events.addListener(dialog, 'ok', () => {
        const edited = dialog.getChartWrapper()
        change('cst_type', edited.getChartType())
        change('cst_options', JSON.stringify(edited.getOptions()))
      })
      dialog.openDialog(chart, {})
      this.dialog = dialog
    })
  }

  leave(): void {
    this.isLeft = true
    // Before the library has loaded there is no dialog yet, and the flag alone does the work.
    this.dialog?.closeDialog()
  }
}
