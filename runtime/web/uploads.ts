// Files that widgets and the camera send. Only an element that is on the user's screen and waits for files gets them.

import { PICTURE_UPLOAD } from '../../common/feedback'
import type { HostRequest, UploadedFile } from '../../common/protocol'
import type { Application } from '../application/application'
import type { File } from '../fs/file'
import { FS } from '../fs/fs'
import { internalType } from '../fs/location'
import type { LocationType } from '../fs/location'
import { RemElem } from '../view/remElem'
import type { Session } from '../session/session'
import { translatorOf } from '../session/translation'
import { inBackground } from '../errors/inBackground'

/** Name of the uploads that bring the files among the arguments of a remote call. */
export const CALL_UPLOAD = 'remote-call'

const CAMERA = 'device-camera'
/** The folder for its pictures, which launchers use, too. */
const PICTURES = 'uploaded'

/** Who takes an upload. */
interface Receiver {
  /** The answer to the sender. Without this method it only says that the files have come. */
  answer?(files: readonly File[]): string
  take?(files: readonly File[]): unknown
}

type ReceiverFinder = (session: Session, elementId: string | undefined) => Receiver | null

/** What the upload is, and the element that it is for. */
type UploadQuery = NonNullable<HostRequest['query']>

const RECEIVERS: ReadonlyMap<string, ReceiverFinder> = new Map([
  [CAMERA, findCamera],
  ['signature-pad', findElement],
  ['input-upload', findElement],
  ['dropzone', findDropZone],
  [CALL_UPLOAD, findPhone],
  [PICTURE_UPLOAD, findFeedback],
])

const PIECE = 1024 * 1024
/** So many files may a phone send ahead of its calls. */
const MOST_WAITING = 100

/** Files that the hosting process has received. */
export function handleUpload(application: Application, sid: string, request: HostRequest): void {
  const session = application.sessionMap.get(sid)
  const receiver = session && findReceiver(session, request.query)
  const answer = (code: number, text: string): void =>
    application.sendToHost({ type: 'rest', sid, code, text })
  if (!receiver) {
    answer(400, refusalFor(session))
    inBackground({ id: sid, application }, () => discard(application, request.files ?? []))
    return
  }
  const files = receivedFiles(session, request)
  // The answer leaves first, because the handler may take its time.
  answer(200, receiver.answer?.(files) ?? '')
  inBackground(session, () => receiver.take?.(files))
}

/**
 * Takes files that the user has chosen in the phone's page, where the session runs, too. Gives the answer that an
 * upload would get.
 */
export async function takeChosenFiles(
  session: Session,
  query: UploadQuery,
  chosen: readonly globalThis.File[],
): Promise<string> {
  const receiver = findReceiver(session, query)
  if (!receiver) throw new Error(refusalFor(session))
  const isLasting = query.msgType === CAMERA
  const files = await Promise.all(chosen.map((file) => keepChosen(session, file, isLasting)))
  inBackground(session, () => receiver.take?.(files))
  return receiver.answer?.(files) ?? ''
}

function findReceiver(session: Session, { msgType = '', objId }: UploadQuery = {}): Receiver | null {
  const isRunning = session.runningSession || !session.hasInterface
  if (!isRunning || session.terminating) return null
  return RECEIVERS.get(msgType)?.(session, objId) ?? null
}

/** `isLasting`: it stays among the files of the app, which may have noted its path. Others go with the session. */
async function keepChosen({ fs }: Session, chosen: globalThis.File, isLasting: boolean): Promise<File> {
  const [extension = ''] = /\.[a-z0-9]{1,8}$/i.exec(chosen.name) ?? []
  const name = fs.driver.tempFileName() + extension
  if (isLasting) await fs.directory(PICTURES).create()
  const file = isLasting ? fs.file(`${PICTURES}/${name}`) : fs.file(name, internalType.temp)
  file.originalName = chosen.name
  await file.create()
  if (fs.driver.fill) await fs.driver.fill(file, chosen)
  else
    for (let start = 0; start < chosen.size; start += PIECE)
      await file.write(await chosen.slice(start, start + PIECE).arrayBuffer())
  await file.close()
  return file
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

/** Older pages don't say which zone it is. They tell the app of the files once they have their list. */
function findDropZone({ eleMap }: Session, id: string | undefined): Receiver | null {
  const zone = [...eleMap.values()].find(
    (element): element is RemElem =>
      element instanceof RemElem &&
      element.class === 'DropZone' &&
      isOpen(element) &&
      (id === undefined || element.id === id),
  )
  return zone
    ? {
        answer: (files) => JSON.stringify(files.map(describe)),
        ...(id !== undefined && { take: (files) => zone.fire('onUpload', files) }),
      }
    : null
}

/**
 * The phone's next call names these files, and they are deleted after it. A phone that never calls can't fill the disk.
 */
function findPhone({ hasInterface, fs }: Session): Receiver | null {
  if (hasInterface || fs.tempFiles.size >= MOST_WAITING) return null
  return { answer: (files) => JSON.stringify(files.map(describe)) }
}

/** A picture of the screen, whose ticket follows. */
function findFeedback({ feedback }: Session): Receiver | null {
  if (!feedback.enabled) return null
  return {
    answer: (files) => JSON.stringify(files.map(describe)),
    take: ([picture]) => feedback.takePicture(picture),
  }
}

/** The user reads it beside his field. */
function refusalFor(session: Session | undefined): string {
  const isItalian = session?.locale.language === 'it'
  const text = isItalian
    ? 'Qui non si può caricare un file in questo momento.'
    : 'No file can be uploaded here right now.'
  return session ? translatorOf(session)({ t: text }) : text
}

function isOpen(element: RemElem): boolean {
  return element.isVisible() && !element.disabled && !element.readOnly
}

function describe({ path, type, publicUrl, originalName }: File): object {
  return { path, type, _publicUrl: publicUrl, originalName }
}
