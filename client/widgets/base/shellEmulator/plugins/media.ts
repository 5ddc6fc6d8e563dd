// Plays sounds, and records them while the page is open.

import { Clip } from '../../../../../common/device/clip'
import { plainText } from '../../../../../common/texts'
import type { PluginRequest } from '../pluginRequest'

/**
 * Keeps one `Clip` for each name and hands a request to the clip that its `src` names. The private
 * `clip` finds it or makes it at first use, so playing and recording need no call that creates it
 * beforehand. `exists` and `remove` look into the map themselves and make nothing.
 */
export class Media {
  private readonly clips = new Map<string, Clip>()

  play(request: PluginRequest): Promise<void> {
    return this.clip(request).play()
  }

  pause(request: PluginRequest): void {
    this.clip(request).audio.pause()
  }

  stop(request: PluginRequest): void {
    this.clip(request).stop()
  }

  /**
   * The clip stays in the map with its recording; only `remove` lets go of it.
   */
  release(): void {}

  seekTo(request: PluginRequest): void {
    // The app gives milliseconds and the audio element takes seconds: 1500 becomes 1.5.
    // `getCurrentPosition` answers in seconds.
    this.clip(request).audio.currentTime = Number(request.params.milliseconds) / 1000
  }

  setVolume(request: PluginRequest): void {
    // The element takes 0 to 1 and throws for a number outside that range.
    this.clip(request).audio.volume = Number(request.params.volume)
  }

  startRecord(request: PluginRequest): Promise<void> {
    return this.clip(request).startRecord()
  }

  stopRecord(request: PluginRequest): Promise<void> {
    return this.clip(request).stopRecord()
  }

  pauseRecord(request: PluginRequest): void {
    this.clip(request).pauseRecord()
  }

  resumeRecord(request: PluginRequest): void {
    this.clip(request).resumeRecord()
  }

  getCurrentPosition(request: PluginRequest): void {
    request.setResult(this.clip(request).audio.currentTime)
  }

  async getDuration(request: PluginRequest): Promise<void> {
    request.setResult(await this.clip(request).duration())
  }

  async size(request: PluginRequest): Promise<void> {
    const clip = this.clip(request)
    // `recording` is read only after this wait. Where there is none, the size is 0.
    await clip.stopped
    request.setResult(clip.recording?.size ?? 0)
  }

  async url(request: PluginRequest): Promise<void> {
    const clip = this.clip(request)
    await clip.stopped
    request.setResult(clip.audio.src)
  }

  exists(request: PluginRequest): void {
    // Also true for a sound that was merely played, since every use of `clip` enters the name.
    request.setResult(this.clips.has(plainText(request.params.src)))
  }

  async remove(request: PluginRequest): Promise<void> {
    const name = plainText(request.params.src)
    const clip = this.clips.get(name)
    // Taken out before the wait, so that a request arriving during the release gets a new clip. An
    // unknown name is answered with true as well.
    this.clips.delete(name)
    await clip?.release()
    request.setResult(true)
  }

  initStorage(request: PluginRequest): void {
    request.setResult(true)
  }

  getRecordLevels(request: PluginRequest): void {
    request.setResult(this.clip(request).level())
  }

  /** Recordings stay in the page. */
  download(request: PluginRequest): void {
    request.setResult()
  }

  upload(request: PluginRequest): void {
    request.setResult()
  }

  /** A name that nothing has been recorded under is the address of a sound. */
  private clip(request: PluginRequest): Clip {
    if (!request.params.src) throw new Error('No media specified')
    const name = plainText(request.params.src)
    const known = this.clips.get(name)
    if (known) return known
    // Both callbacks hold the request that made the clip. Later requests for the same name find it
    // in the map, so its events still go to the first one.
    const clip = new Clip(name, {
      onState: (status) => request.event('StatusChange', { src: name, status }),
      onError: (error) => request.event('Error', error),
    })
    this.clips.set(name, clip)
    return clip
  }
}
