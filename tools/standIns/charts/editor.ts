// The dialog in which the service lets people edit a chart. This one knows its type and its title.

interface Edited {
  getChartType(): string
  getOptions(): { title?: string }
}

/**
 * Makes a class for one list of types, since callers create the editor with `new` and without
 * arguments.
 */
export function chartEditor(types: readonly string[]): new () => object {
  return class ChartEditor {
    private readonly listeners = new Map<string, () => void>()
    private edited: Edited | undefined
    private readonly dialog = document.createElement('dialog')

    hear(event: string, listener: () => void): void {
      this.listeners.set(event, listener)
    }

    getChartWrapper(): Edited | undefined {
      return this.edited
    }

    openDialog(chart: Edited): void {
      const { dialog } = this
      dialog.className = 'google-visualization-charteditor-dialog'
      const type = document.createElement('select')
      type.ariaLabel = 'Chart type'
      // The fourth argument selects the chart's present type. If the list doesn't have it, the
      // browser selects the first one.
      type.append(...types.map((name) => new Option(name, name, false, name === chart.getChartType())))
      const title = document.createElement('input')
      title.ariaLabel = 'Chart title'
      title.value = chart.getOptions().title ?? ''
      const answer = (name: string, event: string): HTMLElement => {
        const button = document.createElement('button')
        button.textContent = name
        button.addEventListener('click', () => {
          // Spread into a new object, so options other than the title are kept and the chart
          // itself stays unchanged until the listener does something with the result.
          const options = { ...chart.getOptions(), title: title.value }
          // Set before the listener is called, because the listener fetches the result with
          // `getChartWrapper`.
          this.edited = { getChartType: () => type.value, getOptions: () => options }
          this.closeDialog()
          this.listeners.get(event)?.()
        })
        return button
      }
      dialog.append(type, title, answer('OK', 'ok'), answer('Cancel', 'cancel'))
      // The dialog must be in the document first: `showModal` throws for an element outside it.
      document.body.append(dialog)
      dialog.showModal()
    }

    closeDialog(): void {
      this.dialog.remove()
    }
  }
}
