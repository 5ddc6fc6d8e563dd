/*
 * Checks how pictures, screenshots and sounds travel from the phone to an app, its files and a
 * server. A played phone hands out copies of an icon, the app calls `camera` or `media`, and the
 * results are read from three places: the calls in `phone.asked`, the events on `device-camera`,
 * and the files themselves. Events pile up during a test, so the later ones are looked up with
 * `findLast`. The uploads go to a real local server that echoes what it receives, except in the
 * last test, where the sending fails.
 */
import { copyFile, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startTestServer } from '../../test/support/httpServer'
import { callPlugin, heardBy } from '../../test/support/launcherPages'
import type { PlayedPhone } from '../../test/support/playedPhone'
import { nothing, pluginPhones } from '../../test/support/pluginPhones'

const { open } = pluginPhones()

test('a picture is taken on the phone, and saved to its gallery', async () => {
  const { phone, app } = await open({
    Camera: {
      // `taken` is declared further down, since the folder is known once the phone is open. That
      // works because this function runs later, when a picture is asked for.
      takePhoto: () => ({ uri: `file://${taken}`, webPath: `/_capacitor_file_${taken}`, saved: false }),
    },
    Media: {
      getAlbumsPath: () => ({ path: '/media' }),
      createAlbum: () => {
        // An album that is there already must not stop the saving, which is expected to succeed
        // below.
        throw new Error('Album already exists')
      },
      savePhoto: nothing,
    },
  })
  const taken = join(phone.files, 'taken.png')
  await copyFile('shell/icons/app-icon.png', taken)
  await callPlugin(app, 'camera', 'getPicture', { options: { targetWidth: 800, saveToGallery: true } })
  const { options } = phone.asked.find(({ call }) => call === 'Camera.takePhoto')!
  // The app gave a width alone; the phone is asked for a height of the same 800.
  expect(options).toMatchObject({
    targetWidth: 800,
    targetHeight: 800,
    correctOrientation: true,
    saveToGallery: true,
  })
  const path = 'uploaded/taken.png'
  const [notice] = await heardBy(app, 'device-camera')
  expect(notice).toMatchObject({ id: 'onPreUpload', content: { file: [{ path }] } })
  await callPlugin(app, 'camera', 'getPicture', { options: { fileName: null } })
  const later = (await heardBy(app, 'device-camera')).findLast(({ id }) => id === 'onPreUpload')
  // The second picture comes from the same file, and its name gets digits in front. The pattern
  // leaves the number open.
  const otherPath = expect.stringMatching(/^uploaded\/\d+-taken\.png$/) as string
  expect(later).toMatchObject({ content: { file: [{ path: otherPath }] } })

  expect(await callPlugin(app, 'camera', 'saveImageToGallery', { path })).toEqual({ result: true })
  // Compared with the file the camera gave: the copy in `uploaded` reaches the gallery with the
  // same bytes, as a data URL.
  const picture = await readFile(taken, 'base64')
  expect(phone.asked).toContainEqual({
    call: 'Media.savePhoto',
    options: { path: `data:image/png;base64,${picture}`, albumIdentifier: '/media/Brisella' },
  })
})

test('a picture from the gallery has the size that the app wants, whatever its owner calls it', async () => {
  const { phone, app } = await open({
    Camera: {
      // Android gives the path as it is, also within the address.
      chooseFromGallery: () => ({ results: [{ uri: chosen, webPath: `/_capacitor_file_${chosen}` }] }),
    },
  })
  // A blank, `%` and `#` have a meaning in addresses: unescaped, `#` would cut the path off and `%
  // ` is no valid escape. The file must still be found, and stored under this very name.
  const name = 'Sconto 50% #1.png'
  const chosen = join(phone.files, name)
  await copyFile('shell/icons/app-icon.png', chosen)
  const options = { sourceType: 'photolibrary', targetWidth: 100 }
  await callPlugin(app, 'camera', 'getPicture', { options })
  const picture = await readFile(join(phone.files, 'LIBRARY_NO_CLOUD/fs/VYK/uploaded', name))
  // A PNG begins with 8 bytes of signature, then 4 for a length and 4 for the name of the first
  // chunk. Width and height follow at 16 and 20, each as four bytes with the highest first.
  const [width, height] = [16, 20].map((place) => picture.readUInt32BE(place))
  expect([width, height]).toEqual([100, 100])
})

test('a screenshot has the format and the size that the app wants', async () => {
  const { phone, app } = await open({ Screenshot: { take: () => ({ uri: `file://${taken}` }) } })
  const taken = join(phone.files, 'screen.png')
  await copyFile('shell/icons/app-icon.png', taken)
  // Gives the path and the number of bytes, not of pixels. The calls must be awaited one after the
  // other, because the newest notice is taken as the answer.
  const sizeWith = async (options: object): Promise<[path: string, size: number]> => {
    await callPlugin(app, 'camera', 'getScreenshot', { options })
    const { content } = (await heardBy(app, 'device-camera')).findLast(({ id }) => id === 'onPreUpload')!
    const [{ path }] = (content as { file: [{ path: string }] }).file
    return [path, (await readFile(join(phone.files, 'LIBRARY_NO_CLOUD/fs/VYK', path))).length]
  }
  const [path, usual] = await sizeWith({})
  const [, small] = await sizeWith({ quality: 10 })
  // The phone delivers a PNG, yet without a wanted format the app gets a JPEG. With `png` the
  // ending stays.
  expect(path).toBe('uploaded/screen.jpg')
  expect(small).toBeLessThan(usual)
  expect(await sizeWith({ format: 'png' })).toEqual(['uploaded/screen.png', expect.any(Number)])
})

interface SentFile {
  url: string
  path: string
  mimeType: string
  fileKey: string
}

/** As the phone does it, which tells how far it has got. */
async function sendFile(phone: PlayedPhone, { url, path, mimeType, fileKey }: SentFile): Promise<object> {
  // Told before anything is sent, as one byte of two, so the app's `onProgress` can be compared
  // with fixed numbers.
  await phone.fire('FileTransfer', 'progress', { url, bytes: 1, contentLength: 2, lengthComputable: true })
  const form = new FormData()
  const content = await readFile(path.replace('file://', ''))
  // The pattern is greedy and takes away everything up to the last slash, which leaves `la
  // foto.png`.
  form.append(fileKey, new Blob([content], { type: mimeType }), path.replace(/^.*\//, ''))
  const answer = await fetch(url, { method: 'POST', body: form })
  // The status goes back as text, while the app is expected to hear the number 200.
  return { responseCode: String(answer.status), response: await answer.text() }
}

test('pictures and sounds are sent where the app wants them', async () => {
  const server = await startTestServer()
  onTestFinished(() => server.close())
  const { phone, app } = await open({
    Camera: { takePhoto: () => ({ uri: `file://${taken}`, webPath: `/_capacitor_file_${taken}` }) },
    FileTransfer: { uploadFile: (options: SentFile) => sendFile(phone, options) },
  })
  const taken = join(phone.files, 'la foto.png')
  await copyFile('shell/icons/app-icon.png', taken)
  // The old query is there to be replaced: the server must see `mode=rest` and the app's `shop=1`,
  // without `old=1`.
  const url = `${server.origin}/echo?old=1`

  await callPlugin(app, 'camera', 'getPicture', { options: { id: '7', upload: { url, cmd: 'shop=1' } } })
  const sent = (await heardBy(app, 'device-camera')).find(({ id }) => id === 'onTransfer')!
  expect(sent.content).toMatchObject({ id: '7', fileName: 'la foto.png', responseCode: 200 })
  const halfway = { loaded: 1, total: 2, lengthComputable: true }
  expect(await heardBy(app, 'device-camera')).toContainEqual({ id: 'onProgress', content: halfway })
  const { responseText } = sent.content as { responseText: string }
  // The echo shows the request as it arrived. `\s+` spans the line break between the two headers
  // of the form's part.
  expect(JSON.parse(responseText)).toMatchObject({
    url: '/echo?mode=rest&shop=1',
    body: expect.stringMatching(/filename="la foto.png"\s+content-type: image\/png/i) as string,
  })

  // Needs the picture from above, which is already stored under this path. The content is still a
  // PNG; the name `note.m4a` decides what the server is told about its type.
  const sound = { src: 'uploaded/la foto.png', options: { url, fileName: 'note.m4a' } }
  // Unlike a picture, whose outcome arrives as an `onTransfer` event, a sound has the server's
  // response in the answer to the call.
  const { result } = (await callPlugin(app, 'media', 'upload', sound)) as { result: { response: string } }
  expect(JSON.parse(result.response)).toMatchObject({
    url: '/echo?mode=rest&audio',
    body: expect.stringMatching(/filename="note.m4a"\s+content-type: audio\/m4a/i) as string,
  })
})

test('apps hear by a name that nobody has taken a picture or a sound', async () => {
  const { phone, app } = await open({
    Camera: { takePhoto: () => ({ uri: `file://${taken}`, webPath: `/_capacitor_file_${taken}` }) },
    FileTransfer: {
      uploadFile() {
        // Fails before any connection is tried, so the result doesn't depend on the network.
        throw Object.assign(new Error('Failed to connect to server.'), { code: 'OS-PLUG-FLTR-0008' })
      },
    },
  })
  const taken = join(phone.files, 'taken.png')
  await copyFile('shell/icons/app-icon.png', taken)
  const error = 'CONNECTION_ERR'
  const url = 'http://127.0.0.1:1/'
  await callPlugin(app, 'camera', 'getPicture', { options: { upload: { url } } })
  expect(await heardBy(app, 'device-camera')).toContainEqual({ id: 'onTransfer', content: { error } })
  const sound = { src: 'uploaded/taken.png', options: { url } }
  // The picture was stored although its upload failed, so it can serve as the sound here. The same
  // name for the failure comes as the call's error this time, not within an event.
  expect(await callPlugin(app, 'media', 'upload', sound)).toEqual({ error })
})
