// Plays and records sounds. Each has a name, under which it is among the files of the app.

import { Clip } from '../../common/device/clip'
import { plainText } from '../../common/texts'
import { asRecord } from '../../common/values'
import type { LauncherApp } from '../apps/app'
import { AppFiles } from '../files/appFiles'
import { transferErrorText } from '../files/errors'
import { requestForApp, uploadForApp } from '../files/http'
import type { AppResponse } from '../files/http'
import { inBackground } from '../launcher/background'
import type { AdapterOf, Parameters } from './adapter'
import type { DeviceCall } from './deviceCall'

const NO_NAME = 'No media specified'

export function media(): AdapterOf<'media'> {
  // Promises are kept here, not finished clips, so a second call that comes while a sound is still
  // being opened gets the same one.
  const clips = new Map<LauncherApp, Map<string, Promise<Clip>>>()

  /** The sound with this name. */
  const clipOf = (name: string, call: DeviceCall): Promise<Clip> => {
    const ofApp = clips.get(call.app) ?? new Map<string, Promise<Clip>>()
    clips.set(call.app, ofApp)
    // Nothing is awaited between looking a name up and storing it. With an `await` in between, two
    // calls for one name could each open a clip, and the first would never be released.
    const clip = ofApp.get(name) ?? openClip(name, call)
    ofApp.set(name, clip)
    return clip
  }
  // Opens the clip if the app has none of that name yet, so even `getDuration` or `setVolume` may
  // come first. A missing name rejects the call before any clip is opened.
  const withClip =
    (work: (clip: Clip, parameters: Parameters) => unknown) =>
    async (parameters: Parameters, call: DeviceCall): Promise<unknown> =>
      work(await clipOf(nameIn(parameters), call), parameters)
  // Takes the clip out of the map before releasing it, so the next call with this name opens a new
  // one. The release runs in the background and callers don't wait for it. A name without a clip
  // is passed over.
  const forget = (app: LauncherApp, name: string): void => {
    const clip = clips.get(app)?.get(name)
    clips.get(app)?.delete(name)
    if (clip) inBackground(clip.then((each) => each.release()))
  }

  /** The name of a sound whose last recording is among the app's files. */
  const storedName = async (parameters: Parameters, app: LauncherApp): Promise<string> => {
    const name = nameIn(parameters)
    // Looks in the map without opening a clip. With no clip of this name both awaits give
    // undefined at once, and only the files decide.
    await (
      await clips.get(app)?.get(name)
    )?.stopped
    return name
  }

  return {
    operations: {
      play: withClip((clip) => clip.play()),
      pause: withClip((clip) => clip.audio.pause()),
      stop: withClip((clip) => clip.stop()),
      seekTo: withClip(
        (clip, { milliseconds }) => void (clip.audio.currentTime = Number(milliseconds) / 1000),
      ),
      setVolume: withClip((clip, { volume }) => void (clip.audio.volume = Number(volume))),
      getCurrentPosition: withClip((clip) => clip.audio.currentTime),
      getDuration: withClip((clip) => clip.duration()),
      getRecordLevels: withClip((clip) => clip.level()),
      startRecord: withClip((clip, { sampleRate }) => clip.startRecord(Number(sampleRate) || undefined)),
      pauseRecord: withClip((clip) => clip.pauseRecord()),
      resumeRecord: withClip((clip) => clip.resumeRecord()),
      async stopRecord(parameters, call) {
        const name = nameIn(parameters)
        const clip = await clipOf(name, call)
        // The recording is stored under the clip's own name, which is how `exists`, `size`, `url`
        // and `upload` find it afterwards.
        await clip.stopRecord(async (recording) => {
          await new AppFiles(call.app).store({ path: name }, new Uint8Array(await recording.arrayBuffer()))
        })
      },
      release: (parameters, { app }) => forget(app, nameIn(parameters)),

      exists: async (parameters, { app }) =>
        new AppFiles(app).fileExists({ path: await storedName(parameters, app) }),
      async size(parameters, { app }) {
        const files = new AppFiles(app)
        const file = { path: await storedName(parameters, app) }
        // Asked first, so that an app gets this error text for a missing file and not whatever
        // `fileLength` would say.
        if (!(await files.fileExists(file))) throw new Error('FILE_NOT_FOUND')
        return files.fileLength(file)
      },
      url: async (parameters, { app }) =>
        new AppFiles(app).getFilePublicUrl({ path: await storedName(parameters, app) }),
      async remove(parameters, { app }) {
        const name = nameIn(parameters)
        forget(app, name)
        // A failed deletion is answered with false, but a missing name still rejects, because
        // `nameIn` runs before this.
        return new AppFiles(app).deleteFile({ path: name }).then(
          () => true,
          () => false,
        )
      },
      initStorage: (_parameters, { app }) =>
        new AppFiles(app).mkDir({ path: '' }).then(
          () => true,
          () => false,
        ),

      async upload(parameters, { app }) {
        const name = await storedName(parameters, app)
        const files = new AppFiles(app)
        // Needed only for the format of its recording. A file without a clip, such as a downloaded
        // one, is sent as `audio/m4a`.
        const clip = await clips.get(app)?.get(name)
        const { url, fileName = name, cmd = 'audio' } = asRecord(parameters.options)
        // For an app that is online with the sid `x1`, the default gives `audio&sid=x1`; otherwise
        // it is just `audio`.
        const command = `${plainText(cmd)}${app.config.online ? `&sid=${app.sid}` : ''}`
        // Pages record in several formats.
        const type = clip?.recording?.type || 'audio/m4a'
        const file = { path: name, name: plainText(fileName), type }
        const answer = await uploadForApp(files, plainText(url ?? app.config.url), command, file)
        mustBeDone(answer)
        // The length of the stored file, read after the transfer has succeeded, not a count kept
        // while sending.
        const bytesSent = await files.fileLength({ path: name })
        return { bytesSent, responseCode: answer.status, response: answer.body }
      },
      async download(parameters, { app }) {
        const name = nameIn(parameters)
        const { headers } = asRecord(parameters.options) as { headers?: Record<string, string> }
        const answer = await requestForApp(new AppFiles(app), plainText(parameters.url), 'DOWNLOAD', {
          _file: { path: name },
          headers,
        })
        mustBeDone(answer)
        // A clip opened earlier still has its old source. Forgetting it makes the next call run
        // `openClip` again, which then finds the new file. After a failed download the old clip
        // stays.
        forget(app, name)
        return { publicUrl: answer.publicUrl }
      },
    },
    stopApp(app) {
      // `forget` deletes from the map that is being walked through. A Map's iterator allows that
      // and skips no name.
      for (const name of clips.get(app)?.keys() ?? []) forget(app, name)
    },
  }
}

/** An app's own file is played, or else what the name leads to. */
async function openClip(name: string, call: DeviceCall): Promise<Clip> {
  const files = new AppFiles(call.app)
  // A name that can't be looked up as a file counts as none, and goes to the clip unchanged as its
  // source.
  const isFile = await files.fileExists({ path: name }).catch(() => false)
  return new Clip(isFile ? await files.getFilePublicUrl({ path: name }) : name, {
    onState: (status) => call.event('StatusChange', { src: name, status }),
    onError: (error) => call.event('Error', error),
  })
}

function nameIn({ src }: Parameters): string {
  if (!src) throw new Error(NO_NAME)
  return plainText(src)
}

/**
 * An error of the transfer goes before the status. Any status but 200 fails, even 204.
 */
function mustBeDone({ error, status }: AppResponse): void {
  if (error) throw new Error(transferErrorText(error))
  if (status !== 200) throw new Error('FILE_NOT_FOUND_ERR')
}
