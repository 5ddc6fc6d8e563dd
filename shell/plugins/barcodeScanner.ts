// Reads a bar code or QR code with the phone's camera.

import { registerPlugin } from '@capacitor/core'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'

interface Scanner {
  scanBarcode(options: object): Promise<{ ScanResult: string }>
}

/** Its package belongs to shell/package.json. */
const CapacitorBarcodeScanner = registerPlugin<Scanner>('CapacitorBarcodeScanner')
const ALL_KINDS = 17
/** Milliseconds. The button that closes the scanner shall not close the app as well. */
const BACK_BUTTON_PAUSE = 250

export function barcodeScanner({ apps }: Launcher): AdapterOf<'barcodeScanner'> {
  let isScanning = false
  return {
    operations: {
      async scan() {
        if (isScanning) throw new Error('Already scanning')
        isScanning = true
        try {
          return (await CapacitorBarcodeScanner.scanBarcode({ hint: ALL_KINDS })).ScanResult
        } finally {
          isScanning = false
          apps.ignoreBackButton(BACK_BUTTON_PAUSE)
        }
      },
    },
  }
}
