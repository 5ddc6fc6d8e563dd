// Reads a bar code or QR code that is held before the camera.

import type { BarcodeDetector as Detector } from 'barcode-detector/ponyfill'
import readerFile from 'zxing-wasm/reader/zxing_reader.wasm'
import type { PluginRequest } from '../pluginRequest'
import type { ShellEmulator } from '../shellEmulator'
import { openCamera } from './cameraWindow'
import type { CameraWindow } from './cameraWindow'

const NOTHING = 'No barcode detected'
/** Milliseconds between two looks. */
const PAUSE = 100

export class BarcodeScanner {
  constructor(private readonly emulator: ShellEmulator) {}

  async scan(request: PluginRequest): Promise<void> {
    if (!this.emulator.isNotSlave) return
    const detector = createDetector()
    // Whoever gets no camera hears of that alone.
    detector.catch(() => undefined)
    const camera = await openCamera({ facingMode: 'environment' }, 'Cancel')
    const square = document.createElement('div')
    square.className = 'barcode-shadow'
    const line = document.createElement('div')
    line.className = 'barcode-scanning-line'
    square.append(line)
    camera.cell.append(square)
    try {
      request.setResult(await read(camera, await detector))
    } finally {
      camera.close()
    }
  }
}

/** The browser's own, or one that is loaded where it has none. */
async function createDetector(): Promise<Detector> {
  const { BarcodeDetector } = window as { BarcodeDetector?: typeof Detector }
  if (BarcodeDetector && (await BarcodeDetector.getSupportedFormats()).length > 0)
    return new BarcodeDetector()
  const { BarcodeDetector: Loaded, prepareZXingModule } = await import('barcode-detector/ponyfill')
  const address = new URL(readerFile, import.meta.url).href
  prepareZXingModule({ overrides: { locateFile: () => address } })
  return new Loaded()
}

/** Only the middle of the picture counts. Rejects when the user closes the window. */
async function read({ video, closed }: CameraWindow, detector: Detector): Promise<string> {
  const canvas = document.createElement('canvas')
  while (video.isConnected) {
    const { videoWidth, videoHeight } = video
    const size = Math.min(videoWidth, videoHeight, Math.max(videoWidth, videoHeight) / 2)
    Object.assign(canvas, { width: size, height: size })
    canvas
      .getContext('2d', { willReadFrequently: true })!
      .drawImage(video, (videoWidth - size) / 2, (videoHeight - size) / 2, size, size, 0, 0, size, size)
    const [found] = await detector.detect(canvas)
    if (found?.rawValue) return found.rawValue
    await Promise.race([closed, new Promise((resolve) => setTimeout(resolve, PAUSE))])
  }
  throw new Error(NOTHING)
}
