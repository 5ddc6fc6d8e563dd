// Takes a picture with the camera, or lets the user choose one. The app gets it as an uploaded file.

import { plainText } from '../../../../../common/texts'
import { asRecord } from '../../../../../common/values'
import { uploadFiles } from '../../upload'
import type { PluginRequest } from '../pluginRequest'
import type { ShellEmulator } from '../shellEmulator'
import { boxOf, buttonOf, openCamera, openWindow } from './cameraWindow'

/**
 * Typed as unknown so that the raw option can be looked up unchecked. Any other source, a missing
 * one included, leads to the camera.
 */
const GALLERY = new Set<unknown>(['photolibrary', 'savedphotoalbum'])
const WIDTH = 640
/** Milliseconds for which the picture that was taken is seen. */
const FLASH = 400

type Options = Readonly<Record<string, unknown>>

export class Camera {
  constructor(private readonly emulator: ShellEmulator) {}

  /**
   * Sets no result on the request itself: the picture leaves through the upload, marked as coming
   * from the camera. A camera that can't be opened makes the promise reject before anything is
   * uploaded.
   */
  async getPicture(request: PluginRequest): Promise<void> {
    const options = asRecord(request.params.options)
    const picture = await (GALLERY.has(options.sourceType) ? choosePicture() : takePicture(options))
    // Whoever closes the window wants no picture.
    if (picture) await uploadFiles(this.emulator.client, { msgType: 'device-camera' }, [picture])
  }

  saveImageToGallery(request: PluginRequest): void {
    request.setResult(true)
  }
}

async function takePicture(options: Options): Promise<File | undefined> {
  // With `||` an empty label falls back to "Snap" too. The button is made here, not in the window,
  // so that its listener exists before the window is seen.
  const snap = buttonOf('getPicture-confirm-button', plainText(options.snapBtnLabel || 'Snap'))
  // Somebody may be faster than the video.
  const clicked = new Promise((resolve) => snap.addEventListener('click', resolve, { once: true }))
  const facing = { facingMode: options.cameraDirection === 'front' ? 'user' : 'environment' }
  const camera = await openCamera(facing, plainText(options.cancelBtnLabel || 'Cancel'), [snap])
  // When `closed` wins, the window has already gone and its close listener has stopped the camera,
  // so the early return has nothing to clean up.
  const isWanted = await Promise.race([clicked.then(() => true), camera.closed.then(() => false)])
  if (!isWanted) return undefined
  const flash = boxOf('getPicture-flash', [])
  camera.cell.append(flash)
  flash.classList.add('visible')
  const seen = new Promise((resolve) => setTimeout(resolve, FLASH))
  try {
    // The frame is drawn at once, before the first wait inside `pictureOf`; only the encoding runs
    // on beside the flash. The window thus stays for at least 400 ms, and longer if the encoding
    // takes longer.
    const [picture] = await Promise.all([pictureOf(camera.video, options), seen])
    return picture
  } finally {
    camera.close()
  }
}

/** What the video shows now. Without a wanted size it's 640 pixels wide. */
async function pictureOf(video: HTMLVideoElement, options: Options): Promise<File> {
  const { videoWidth, videoHeight } = video
  const [wantedWidth, wantedHeight] = [Number(options.targetWidth), Number(options.targetHeight)]
  // One scale for both sides keeps the proportions, and a wanted width beats a wanted height. A
  // video of 1280 x 720 gives 640 x 360 without options, 320 x 180 for a width of 320 whatever the
  // height, and 960 x 540 for a height of 540 alone. A missing size becomes NaN, which counts as
  // not wanted, just as 0 does.
  const scale =
    !wantedWidth && wantedHeight ? wantedHeight / videoHeight : (wantedWidth || WIDTH) / videoWidth
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(videoWidth * scale)
  canvas.height = Math.round(videoHeight * scale)
  canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height)
  // Options count from 1 to 100, the canvas from 0 to 1: 50 becomes 0.5. A missing quality, or 0,
  // means 1.
  const quality = (Number(options.quality) || 100) / 100
  const content = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality))
  // UTC time to the second; 10:20:30 is written as 10_20_30, since colons aren't allowed in file
  // names everywhere.
  const name = `${new Date().toISOString().slice(0, 19).replaceAll(':', '_')}.jpg`
  return new File([content!], name, { type: 'image/jpeg' })
}

async function choosePicture(): Promise<File | undefined> {
  const isItalian = navigator.language.startsWith('it')
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept: 'image/*' })
  const zone = document.createElement('label')
  zone.id = 'getPicture-dropzone'
  zone.append(
    isItalian
      ? 'Trascina un’immagine o clicca per selezionarla'
      : 'Drop image or click on the box below to select it',
    input,
  )
  const { dialog, closed } = openWindow([zone], isItalian ? 'Annulla' : 'Cancel')
  // Without `preventDefault` on "dragover" the browser permits no drop, and without it on "drop"
  // it would open the file itself. The mark "over" goes on with the first two events and off with
  // the last two.
  for (const event of ['dragenter', 'dragover', 'dragleave', 'drop'])
    zone.addEventListener(event, (drag) => {
      drag.preventDefault()
      zone.classList.toggle('over', event === 'dragenter' || event === 'dragover')
    })
  // Stays pending after a drop without files, so the user can try again in the same window.
  const chosen = new Promise<File>((resolve) => {
    // Somebody may drop a text.
    const take = (files?: FileList | null): void => files?.[0] && resolve(files[0])
    input.addEventListener('change', () => take(input.files))
    zone.addEventListener('drop', ({ dataTransfer }) => take(dataTransfer?.files))
  })
  // Closing the dialog after a choice also resolves `closed`, but its event comes in a later task,
  // so the file has won the race by then.
  return Promise.race([chosen.finally(() => dialog.close()), closed.then(() => undefined)])
}
