// Files that widgets and the camera send. They are taken only by what is on the user's screen and waits for them.

import type { HostRequest, UploadedFile } from '../../common/protocol'
import type { Application } from '../application'
import type { File } from '../fs/file'
import { FS } from '../fs/fs'
import type { LocationType } from '../fs/location'
import { RemElem } from '../view/remElem'
import type { Session } from './session'
import { inBackground } from './inBackground'

/** Who takes an upload. */
interface Receiver {
  /** The HTTP answer, when it says more than that the files have come. */
  answer?(files: readonly File[]): string
  take?(files: readonly File[]): unknown
}

type ReceiverFinder = (session: Session, elementId: string | undefined) => Receiver | null

const RECEIVERS: ReadonlyMap<string, ReceiverFinder> = new Map([
  ['device-camera', findCamera],
  ['signature-pad', findElement],
  ['input-upload', findElement],
  ['dropzone', findDropZone],
])

export function handleUpload(application: Application, sid: string, request: HostRequest): void {
  const { msgType = '', objId } = request.query ?? {}
  const session = application.sessionMap.get(sid)
  const isRunning = session?.runningSession && !session.terminating
  const receiver = isRunning ? RECEIVERS.get(msgType)?.(session, objId) : null
  if (!session || !receiver) {
    application.sendToHost({
      type: 'rest',
      sid,
      code: 400,
      text: 'Qui non si può caricare un file in questo momento.',
    })
    inBackground({ id: sid, application }, () => discard(application, request.files ?? []))
    return
  }
  const files = receivedFiles(session, request)
  // Answered first, because the handler may take its time.
  session.sendResponse(200, receiver.answer?.(files) ?? '')
  inBackground(session, () => receiver.take?.(files))
}

/** The uploaded files; temporary ones go with the session. */
export function receivedFiles(session: Session, { files = [] }: HostRequest): File[] {
  return files.map((uploaded) => {
    const file = openUpload(session.fs, uploaded)
    session.fs.track(file)
    return file
  })
}

async function discard({ fileDriver }: Application, files: readonly UploadedFile[]): Promise<void> {
  if (!fileDriver) return
  const fs = new FS(fileDriver)
  await Promise.all(files.map((uploaded) => openUpload(fs, uploaded).removeIfThere()))
}

function openUpload(fs: FS, { path, type, publicUrl, originalName }: UploadedFile): File {
  const file = fs.file(path, type as LocationType, publicUrl)
  file.originalName = originalName
  return file
}

function findCamera({ device }: Session): Receiver | null {
  const { onUpload } = device.camera
  return onUpload ? { take: ([picture]) => onUpload.call(device.camera, picture) } : null
}

function findElement({ eleMap }: Session, id: string | undefined): Receiver | null {
  const element = eleMap.get(id ?? '')
  if (!(element instanceof RemElem) || !isOpen(element) || typeof element.get('onUpload') !== 'function')
    return null
  return { take: (files) => element.fire('onUpload', files) }
}

/** A drop zone doesn't name itself; it tells the app of the files once it has their list. */
function findDropZone({ eleMap }: Session): Receiver | null {
  const isThere = [...eleMap.values()].some(
    (element) => element instanceof RemElem && element.class === 'DropZone' && isOpen(element),
  )
  return isThere ? { answer: (files) => JSON.stringify(files.map(describe)) } : null
}

function isOpen(element: RemElem): boolean {
  return element.isVisible() && !element.disabled && !element.readOnly
}

function describe({ path, type, publicUrl, originalName }: File): object {
  return { path, type, _publicUrl: publicUrl, originalName }
}
