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
import { transferErrorText } from '../files/errors'
import { readLent } from '../files/lent'
import { uploadWatched } from '../files/watchedUpload'
import type { Progress } from '../files/watchedUpload'
import type { Launcher } from '../launcher/launcher'
import type { AdapterOf } from './adapter'
import type { DeviceCall } from './deviceCall'
import { redraw } from './redraw'
import type { Wanted } from './redraw'

/** Their packages belong to shell/package.json. */
const Screenshot = registerPlugin<{ take(): Promise<{ uri: string }> }>('Screenshot')
const Media = registerPlugin<{
  savePhoto(options: { path: string; albumIdentifier?: string }): Promise<unknown>
  getAlbumsPath(): Promise<{ path: string }>
  createAlbum(options: { name: string }): Promise<void>
}>('Media')

const FOLDER = 'uploaded'
const GALLERY = new Set<unknown>(['photolibrary', 'savedphotoalbum'])
/** In percent. */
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
  const { sourceType, cameraDirection, targetWidth, targetHeight, correctOrientation, quality, ...others } =
    options
  const [width, height] = [targetWidth ?? targetHeight, targetHeight ?? targetWidth].map(
    (size) => Number(size) || undefined,
  )
  const wanted = {
    // Those of the phone's plugin, such as `saveToGallery`.
    ...others,
    ...(width && { targetWidth: width, targetHeight: height }),
    ...(quality !== undefined && { quality: Number(quality) }),
    correctOrientation: correctOrientation !== false,
    // In a browser the user chooses a file, and on a phone's browser its camera.
    webUseInput: true,
  }
  const isChosen = GALLERY.has(sourceType)
  const picture = isChosen
    ? (await Camera.chooseFromGallery(wanted)).results[0]
    : await Camera.takePhoto({
        ...wanted,
        cameraDirection: cameraDirection === 'front' ? CameraDirection.Front : CameraDirection.Rear,
      })
  const taken = await read(picture)
  // Only a phone's camera heeds the size and the quality by itself.
  if ((!isChosen && Capacitor.isNativePlatform()) || (!width && quality === undefined)) return taken
  const smaller: Wanted = {
    width,
    height,
    quality: quality === undefined ? undefined : percentOf(quality),
    type: taken.content.type === 'image/png' ? 'png' : 'jpeg',
  }
  // What the page can't read, such as a format of one maker, stays as it is.
  return redrawn(taken, smaller).catch(() => taken)
}

async function read(picture: MediaResult | undefined): Promise<Taken> {
  const { uri, webPath, metadata } = picture ?? {}
  if (uri && Capacitor.isNativePlatform()) {
    // Android tells the path, and an address that leads nowhere when there is a "%" in the name.
    const address = uri.startsWith('/') ? uri.split('/').map(encodeURIComponent).join('/') : uri
    return readPhoneFile(address)
  }
  if (!webPath) throw new Error(NO_PICTURE)
  const content = await (await fetch(webPath)).blob()
  return { content, name: `${Date.now()}.${metadata?.format ?? (content.type.split('/')[1] || 'jpeg')}` }
}

/** The phone has a format of its own. */
async function takeScreenshot({ format, quality }: Readonly<Record<string, unknown>>): Promise<Taken> {
  const taken = await readPhoneFile((await Screenshot.take()).uri)
  return redrawn(taken, { type: format === 'png' ? 'png' : 'jpeg', quality: percentOf(quality) })
}

async function readPhoneFile(uri: string): Promise<Taken> {
  const answer = await fetch(fileAddress(uri))
  if (!answer.ok) throw new Error(NO_PICTURE)
  return { content: await answer.blob(), name: decodeURIComponent(uri.split('?')[0]!.replace(/^.*\//, '')) }
}

async function redrawn({ content, name }: Taken, wanted: Wanted): Promise<Taken> {
  const drawn = await redraw(content, wanted)
  if (drawn.type === content.type) return { content: drawn, name }
  return { content: drawn, name: name.replace(/(\.\w+)?$/, wanted.type === 'png' ? '.png' : '.jpg') }
}

function percentOf(quality: unknown): number {
  return Math.min(Math.max(Math.trunc(Number(quality)) || QUALITY, 1), 100)
}

async function deliver(
  { content, name }: Taken,
  { fileName, id = '', upload }: Readonly<Record<string, unknown>>,
  call: DeviceCall,
): Promise<unknown> {
  const { app } = call
  const files = new AppFiles(app)
  const named = plainText(fileName ?? (await freeName(files, name))).split('?')[0]!
  const path = `${FOLDER}/${named}`
  await files.store({ path }, new Uint8Array(await content.arrayBuffer()))
  const file = { path, name: named, type: content.type || 'image/jpeg' }
  const tell = (progress: Progress): void => call.event('Progress', progress)

  if (isOnline(app)) {
    const target = isRecord(upload) && upload.url ? plainText(upload.url) : app.config.url!
    const command = `msgType=device-camera&sid=${app.sid}`
    const { status, body, error } = await uploadWatched(files, target, command, file, tell)
    await files.deleteFile({ path })
    if (error) throw new Error(transferErrorText(error))
    return { bytesSent: content.size, responseCode: status, response: body }
  }
  const publicUrl = await files.getFilePublicUrl({ path })
  call.event('PreUpload', { file: [{ path, publicUrl }], id })
  if (!isRecord(upload)) return undefined
  const [url, command] = [plainText(upload.url), plainText(upload.cmd ?? '')]
  const { status, body, error } = await uploadWatched(files, url, command, file, tell)
  const sent = { id, fileName: named, byteSent: content.size, responseCode: status, responseText: body }
  call.event('Transfer', error ? { error: transferErrorText(error) } : sent)
  return undefined
}

/** Phones use a name again, as when they count their pictures from one after each start. The app may still have the former one. */
async function freeName(files: AppFiles, name: string): Promise<string> {
  return (await files.fileExists({ path: `${FOLDER}/${name}` })) ? `${Date.now()}-${name}` : name
}

/** An address that the phone's plugin can read, too. */
async function pictureAddress(path: string, app: LauncherApp): Promise<string> {
  const content = await readLent(path, app)
  // An iPhone refuses an address with blanks and accents, as people write them.
  if (!content) return path.startsWith('data:') ? path : new URL(path).href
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
