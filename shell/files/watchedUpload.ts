// Uploads that tell how far they have got. Of a phone's plugins only one does, and of the requests of pages only the older kind.

import { Capacitor, registerPlugin } from '@capacitor/core'
import type { PluginListenerHandle } from '@capacitor/core'
import { Device } from '@capacitor/device'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import type { AppFiles } from './appFiles'
import { NO_ANSWER, transferErrorText } from './errors'
import { uploadAddress, uploadForApp } from './http'
import type { AppResponse } from './http'

const ANDROID_11 = 30

export interface Progress {
  loaded: number
  total: number
  lengthComputable: boolean
}

interface Upload {
  /** Its last part is also the name under which the file is sent. */
  path: string
  name: string
  type: string
}

interface PhoneProgress {
  url: string
  bytes: number
  contentLength: number
  lengthComputable: boolean
}

/** Its package belongs to shell/package.json. */
const FileTransfer = registerPlugin<{
  uploadFile(options: object): Promise<{ responseCode: string; response?: string }>
  addListener(event: 'progress', hear: (progress: PhoneProgress) => void): Promise<PluginListenerHandle>
}>('FileTransfer')

/** The same as `uploadForApp`, for a file that has the name under which it is sent. */
export async function uploadWatched(
  files: AppFiles,
  url: string,
  command: string,
  file: Upload,
  tell: (progress: Progress) => void,
): Promise<AppResponse> {
  const address = uploadAddress(url, command)
  if (Capacitor.isNativePlatform()) {
    if (await isAskedForAllFiles()) return uploadForApp(files, url, command, file)
    const uri = await files.uri(file)
    // Android's plugin looks for a file whose name has "%20" in it.
    const path = Capacitor.getPlatform() === 'android' ? decodeURIComponent(uri) : uri
    return sendByPhone(address, path, file.type, tell)
  }
  // Another site would have to allow it first, and then refuses the file.
  const isOwn = new URL(address, location.href).origin === location.origin
  return isOwn
    ? sendByPage(address, file, await files.read(file), tell)
    : uploadForApp(files, url, command, file)
}

/** Before this version, Android's plugin wants the right to all files of the phone, also for one of the app's own. */
async function isAskedForAllFiles(): Promise<boolean> {
  const { androidSDKVersion = ANDROID_11 } = await Device.getInfo()
  return androidSDKVersion < ANDROID_11
}

async function sendByPhone(
  url: string,
  path: string,
  mimeType: string,
  tell: (progress: Progress) => void,
): Promise<AppResponse> {
  const listener = await FileTransfer.addListener('progress', (progress) => {
    const { bytes: loaded, contentLength: total, lengthComputable } = progress
    if (progress.url === url) tell({ loaded, total, lengthComputable })
  })
  try {
    const options = { url, path, mimeType, fileKey: 'file', progress: true }
    const { responseCode, response = '' } = await FileTransfer.uploadFile(options)
    return { status: Number(responseCode), body: response }
  } catch (error) {
    // The phone takes an answer of the site that refuses for a failure.
    const { httpStatus, body } = asRecord(asRecord(error).data)
    return httpStatus
      ? { status: Number(httpStatus), body: plainText(body ?? '') }
      : { error: transferErrorText(error) }
  } finally {
    await listener.remove()
  }
}

function sendByPage(
  url: string,
  { name, type }: Upload,
  content: Blob,
  tell: (progress: Progress) => void,
): Promise<AppResponse> {
  const form = new FormData()
  form.append('file', new Blob([content], { type }), name)
  return new Promise((resolve) => {
    const request = new XMLHttpRequest()
    request.upload.addEventListener('progress', ({ loaded, total, lengthComputable }) =>
      tell({ loaded, total, lengthComputable }),
    )
    request.addEventListener('load', () => resolve({ status: request.status, body: request.responseText }))
    request.addEventListener('error', () => resolve({ error: NO_ANSWER }))
    request.open('POST', url)
    request.send(form)
  })
}
