// Takes pictures, or lets the user choose one. An app that runs on the phone gets them among its files; one that runs elsewhere
// gets them at its address.

import { Camera, CameraDirection } from '@capacitor/camera'
import type { MediaResult } from '@capacitor/camera'
import { Capacitor, registerPlugin } from '@capacitor/core'
import { bufferToBase64 } from '../../common/buffers'
import { plainText } from '../../common/texts'
import { asRecord, isRecord } from '../../common/values'
import type { LauncherApp } from '../apps/app'
import { AppFiles } from '../files/appFiles'
import { fileAddress } from '../files/addresses'
import { readLent } from '../files/lent'
import { uploadWatched } from '../files/watchedUpload'
import type { Progress } from '../files/watchedUpload'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'
import type { DeviceCall } from './deviceCall'

/** Their packages belong to shell/package.json. */
const Screenshot = registerPlugin<{ take(): Promise<{ uri: string }> }>('Screenshot')
const Media = registerPlugin<{
  savePhoto(options: { path: string; albumIdentifier?: string }): Promise<unknown>
  getAlbumsPath(): Promise<{ path: string }>
  createAlbum(options: { name: string }): Promise<void>
}>('Media')

const FOLDER = 'uploaded'
const GALLERY = new Set<unknown>(['photolibrary', 'savedphotoalbum'])
/** Of a screenshot, in percent. */
const QUALITY = 75
const NO_PICTURE = 'No picture has been taken'

interface Taken {
  content: Blob
  name: string
}

export function camera({ configuration, system }: Launcher): AdapterOf<'camera'> {
  return {
    operations: {
      async getPicture({ options }, call) {
        const given = asRecord(options)
        return deliver(await takePicture(given), given, call)
      },
      async getScreenshot({ options }, call) {
        const given = asRecord(options)
        return deliver(await takeScreenshot(given), given, call)
      },
      /** `path`: a file of the app, or an address. */
      async saveImageToGallery({ path }, { app }) {
        await Media.savePhoto({
          path: await pictureAddress(plainText(path), app),
          // Only Android keeps no picture without an album.
          ...(system === 'android' && { albumIdentifier: await albumOf(configuration.launcherName) }),
        })
        return true
      },
    },
  }
}

async function takePicture(options: Readonly<Record<string, unknown>>): Promise<Taken> {
  const { sourceType, cameraDirection, targetWidth, targetHeight, correctOrientation, quality } = options
  const [width, height] = [targetWidth ?? targetHeight, targetHeight ?? targetWidth].map(
    (size) => Number(size) || undefined,
  )
  const wanted = {
    ...(width && { targetWidth: width, targetHeight: height }),
    ...(quality !== undefined && { quality: Number(quality) }),
    correctOrientation: correctOrientation !== false,
    // In a browser the user chooses a file, and on a phone's browser its camera.
    webUseInput: true,
  }
  const picture = GALLERY.has(sourceType)
    ? (await Camera.chooseFromGallery(wanted)).results[0]
    : await Camera.takePhoto({
        ...wanted,
        cameraDirection: cameraDirection === 'front' ? CameraDirection.Front : CameraDirection.Rear,
      })
  if (!picture?.webPath) throw new Error(NO_PICTURE)
  const content = await (await fetch(picture.webPath)).blob()
  return { content, name: pictureName(picture, content) }
}

/** The phone has a format of its own. */
async function takeScreenshot({ format, quality }: Readonly<Record<string, unknown>>): Promise<Taken> {
  const { uri } = await Screenshot.take()
  const picture = await createImageBitmap(await (await fetch(fileAddress(uri))).blob())
  const canvas = document.createElement('canvas')
  canvas.width = picture.width
  canvas.height = picture.height
  canvas.getContext('2d')!.drawImage(picture, 0, 0)
  const type = format === 'png' ? 'png' : 'jpeg'
  const percent = Math.min(Math.max(Math.trunc(Number(quality)) || QUALITY, 1), 100)
  const content = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, `image/${type}`, percent / 100),
  )
  if (!content) throw new Error(NO_PICTURE)
  return { content, name: nameIn(uri).replace(/(\.\w+)?$/, type === 'png' ? '.png' : '.jpg') }
}

async function deliver(
  { content, name }: Taken,
  { fileName, id = '', upload }: Readonly<Record<string, unknown>>,
  call: DeviceCall,
): Promise<unknown> {
  const { app } = call
  const files = new AppFiles(app)
  const named = plainText(fileName ?? name).split('?')[0]!
  const path = `${FOLDER}/${named}`
  await files.store({ path }, new Uint8Array(await content.arrayBuffer()))
  const file = { path, name: named, type: content.type || 'image/jpeg' }
  const tell = (progress: Progress): void => call.event('Progress', progress)

  if (isOnline(app)) {
    const target = isRecord(upload) && upload.url ? plainText(upload.url) : app.config.url!
    const command = `msgType=device-camera&sid=${app.sid}`
    const { status, body, error } = await uploadWatched(files, target, command, file, tell)
    await files.deleteFile({ path })
    if (error) throw new Error(error)
    return { bytesSent: content.size, responseCode: status, response: body }
  }
  const publicUrl = await files.getFilePublicUrl({ path })
  call.event('PreUpload', { file: [{ path, publicUrl }], id })
  if (!isRecord(upload)) return undefined
  const [url, command] = [plainText(upload.url), plainText(upload.cmd ?? '')]
  const { status, body, error } = await uploadWatched(files, url, command, file, tell)
  const sent = { id, fileName: named, byteSent: content.size, responseCode: status, responseText: body }
  call.event('Transfer', error ? { error } : sent)
  return undefined
}

/** An address that the phone's plugin can read, too. */
async function pictureAddress(path: string, app: LauncherApp): Promise<string> {
  const content = await readLent(path, app)
  if (!content) return path
  const data = bufferToBase64(new Uint8Array(await content.arrayBuffer()))
  const type = content.type.startsWith('image/') ? content.type : 'image/jpeg'
  return `data:${type};base64,${data}`
}

async function albumOf(name: string): Promise<string> {
  const { path } = await Media.getAlbumsPath()
  // It is refused when the album is there.
  await Media.createAlbum({ name }).catch(() => undefined)
  return `${path}/${name}`
}

/** The app's code runs at its address, not in its frame. */
function isOnline({ config }: LauncherApp): boolean {
  return config.online === true && config.mode !== 'offline'
}

function pictureName({ uri, metadata }: MediaResult, { type }: Blob): string {
  if (uri && Capacitor.isNativePlatform()) return nameIn(uri)
  return `${Date.now()}.${metadata?.format ?? (type.split('/')[1] || 'jpeg')}`
}

function nameIn(address: string): string {
  return decodeURIComponent(address.split('?')[0]!.replace(/^.*\//, ''))
}
