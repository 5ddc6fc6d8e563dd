// The keys for numbers, as a sheet and beside their field.

import { input, item, list, screenOf } from '../../runtime'
import { samplePage } from './sample'

/**
 * Makes one screen class per device, with name as both screen name and title; the numeric field is
 * the same in each.
 */
const keypad = (name: string, device: 'smartphone' | 'tablet') =>
  class extends screenOf(name, {
    page: samplePage(name, {
      list: list({
        children: {
          row: item({
            children: { field: input({ label: 'Quantità', type: 'number', value: 12, numPad: 1 }) },
          }),
        },
      }),
    }),
  }) {
    override async onLoad(): Promise<void> {
      this.app.device.setViewport(device)
      // Waits between changing the viewport and clicking, so the click happens under the new
      // device.
      await this.app.sleep(1)
      this.page.samples.list.row.field.click()
    }
  }

export const keypadGroups = [keypad('Keypad', 'smartphone'), keypad('KeypadBeside', 'tablet')]
