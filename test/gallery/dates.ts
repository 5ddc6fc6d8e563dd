// Dates and times of day: the fields, and the wheels on which they are chosen.

import { dateTime, item, label, list, screenOf } from '../../runtime'
import type { Design } from '../../runtime'
import { samplePage } from './sample'

const row = (field: Design) => item({ children: { field } })
/**
 * Shared defaults, spread before a field's own options so that those can override them; the wheels
 * rely on this to replace displayFormat.
 */
const captions = {
  displayFormat: 'DD/MM/YYYY',
  placeholder: 'gg/mm/aaaa',
  cancelText: 'Annulla',
  doneText: 'Ok',
} as const
/**
 * One moment for the filled fields, so they can be compared: 17/05/2026 under the default format,
 * 20:30 under HH:mm. It carries no zone offset.
 */
const VALUE = '2026-05-17T20:30'

export class Dates extends screenOf('Dates', {
  page: samplePage('Date', {
    list: list({
      children: {
        beside: item({
          children: { label: label({ text: 'Data' }), field: dateTime({ ...captions, value: VALUE }) },
        }),
        own: row(dateTime({ ...captions, label: 'Data', value: VALUE, clear: true })),
        empty: row(dateTime({ ...captions, label: 'Data' })),
        stacked: row(dateTime({ ...captions, label: 'Data (stacked)', labelPosition: 'stacked' })),
        floating: row(
          dateTime({ ...captions, label: 'Data (floating)', labelPosition: 'floating', value: VALUE }),
        ),
        wrong: row(
          dateTime({
            ...captions,
            label: 'Data',
            labelPosition: 'stacked',
            value: VALUE,
            errorText: 'Siamo chiusi',
          }),
        ),
        off: row(dateTime({ ...captions, label: 'Bloccata', value: VALUE, disabled: true })),
        native: row(dateTime({ ...captions, label: 'Del browser', value: VALUE, usePicker: 0 })),
        nativeTime: row(
          dateTime({ label: 'Ora, del browser', displayFormat: 'HH:mm', value: VALUE, usePicker: 0 }),
        ),
      },
    }),
  }),
}) {}

/**
 * Makes a screen class whose name is also its page title. Value, step and range are the same for
 * each class made, and only the format and device differ. VALUE must stay between min and max, and
 * its 30 minutes fall on a step of 15.
 */
const wheels = (name: string, displayFormat: string, device: 'smartphone' | 'tablet') =>
  class extends screenOf(name, {
    page: samplePage(name, {
      list: list({
        children: {
          row: item({
            children: {
              field: dateTime({
                ...captions,
                displayFormat,
                label: 'Quando',
                value: VALUE,
                step: 15,
                min: '2026-03-10',
                max: '2027-03-10',
              }),
            },
          }),
        },
      }),
    }),
  }) {
    /**
     * The viewport is set first and the click comes after a wait, so the field is clicked with the
     * chosen device already in place. Clicking here spares the viewer from doing it by hand.
     */
    override async onLoad(): Promise<void> {
      this.app.device.setViewport(device)
      await this.app.sleep(1)
      this.page.samples.list.row.field.click()
    }
  }

/**
 * The date format runs on a smartphone and the time format on a tablet, so each combination is
 * seen once.
 */
export const wheelGroups = [
  wheels('DateWheels', 'DD MMMM YYYY', 'smartphone'),
  wheels('TimeWheels', 'HH:mm', 'tablet'),
]
