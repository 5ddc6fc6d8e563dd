// The window over the app in which the user sees what the camera sees.

import { openMedia } from '../../../../../common/device/openMedia'
import { addSheet } from '../../../../browser/sheet'
import css from './cameraWindow.scss?inline'

addSheet(css)

export interface CameraWindow {
  readonly video: HTMLVideoElement
  /** The part of the window around the video. */
  readonly cell: HTMLElement
  /** Resolves when somebody has closed the window. */
  readonly closed: Promise<void>
  close(): void
}

/** Rejects when the browser or the user gives no camera. `buttons`: beside the one that closes the window. */
export async function openCamera(
  wanted: MediaTrackConstraints,
  cancel: string,
  buttons: readonly HTMLElement[] = [],
): Promise<CameraWindow> {
  const stream = await openMedia({ video: wanted })
  const video = document.createElement('video')
  Object.assign(video, { id: 'device-camera-video', srcObject: stream, muted: true, playsInline: true })
  const cell = boxOf('video-container', [video])
  const { dialog, closed } = openWindow([cell], cancel, buttons)
  dialog.addEventListener('close', () => {
    for (const track of stream.getTracks()) track.stop()
  })
  await video.play()
  return { video, cell, closed, close: () => dialog.close() }
}

/** A window with a row of buttons below its content. */
export function openWindow(
  content: readonly HTMLElement[],
  cancel: string,
  buttons: readonly HTMLElement[] = [],
): { dialog: HTMLDialogElement; closed: Promise<void> } {
  const dialog = document.createElement('dialog')
  dialog.id = 'getPicture-overlay'
  const close = buttonOf('getPicture-cancel-button', cancel)
  close.addEventListener('click', () => dialog.close())
  const row = boxOf('getPicture-buttons-cell', [close, ...buttons])
  dialog.append(boxOf('getPicture-container', [...content, row]))
  // A click beside the window closes it.
  dialog.addEventListener('click', ({ target }) => target === dialog && dialog.close())
  document.body.append(dialog)
  dialog.showModal()
  const closed = new Promise<void>((resolve) =>
    dialog.addEventListener('close', () => {
      dialog.remove()
      resolve()
    }),
  )
  return { dialog, closed }
}

export function buttonOf(id: string, text: string): HTMLButtonElement {
  const button = document.createElement('button')
  button.id = id
  button.textContent = text
  return button
}

export function boxOf(id: string, children: readonly (HTMLElement | string)[]): HTMLElement {
  const box = document.createElement('div')
  box.id = id
  box.append(...children)
  return box
}
