// Reads a bar code or QR code with the phone's camera.

import { registerPlugin } from '@capacitor/core'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'

interface Scanner {
  scanBarcode(options: object): Promise<{ ScanResult: string }>
}

/** Its package belongs to shell/package.json. */
const CapacitorBarcodeScanner = registerPlugin<Scanner>('CapacitorBarcodeScanner')
/** An iPhone refuses to scan when one of these is missing. The numbers: all kinds of codes, the camera on the back, held in any way. */
const OPTIONS = {
  hint: 17,
  cameraDirection: 1,
  scanOrientation: 3,
  scanInstructions: ' ',
  scanButton: false,
  scanText: ' ',
}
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
          return (await CapacitorBarcodeScanner.scanBarcode(OPTIONS)).ScanResult
        } finally {
          isScanning = false
          apps.ignoreBackButton(BACK_BUTTON_PAUSE)
        }
      },
    },
  }
}
