// A sound that the page plays or records.

import { openMedia } from './openMedia'

export const SOUND_STATES = { starting: 1, running: 2, paused: 3, stopped: 4 } as const

export interface SoundError {
  code: number
  message?: string
}

export interface ClipListener {
  onState(state: number): void
  onError(error: SoundError): void
}

const MICROPHONE_REFUSED = 1
/** Of a compressed sound that people still like to hear. */
const BITS_PER_SAMPLE = 2

export class Clip {
  readonly audio = new Audio()
  /** The last recording. */
  recording: Blob | undefined
  private recorder: MediaRecorder | undefined
  private recorded: Promise<void> | undefined
  /** Whoever has ended a recording may ask for it at once. This resolves when it is there. */
  stopped: Promise<void> | undefined
  private meter: AnalyserNode | undefined
  /** Ends when the user has lent the microphone, or refused it. */
  private opening: Promise<void> | undefined

  /** `address`: of the sound, as long as nothing has been recorded. It is loaded when somebody wants to hear it. */
  constructor(
    private readonly address: string,
    private readonly listener: ClipListener,
  ) {
    const states = { loadstart: 'starting', playing: 'running', pause: 'paused', ended: 'stopped' } as const
    for (const [event, state] of Object.entries(states))
      this.audio.addEventListener(event, () => listener.onState(SOUND_STATES[state]))
    this.audio.addEventListener('error', () => {
      const { code = 0, message } = this.audio.error ?? {}
      listener.onError({ code, message })
    })
  }

  async play(): Promise<void> {
    await this.recorded
    this.prepare()
    await this.audio.play()
  }

  stop(): void {
    this.audio.pause()
    this.audio.currentTime = 0
    this.listener.onState(SOUND_STATES.stopped)
  }

  /** The length in seconds. Not a number if the browser can't read the sound. */
  async duration(): Promise<number> {
    await this.stopped
    this.prepare()
    if (this.audio.readyState === 0 && !this.audio.error)
      await new Promise((resolve) => {
        for (const event of ['loadedmetadata', 'error'])
          this.audio.addEventListener(event, resolve, { once: true })
      })
    return this.audio.duration
  }

  /** Ends what is being recorded. `sampleRate`: in hertz, of a recording with one channel, which is as small as that allows. */
  startRecord(sampleRate?: number): Promise<void> {
    this.opening = this.stopRecord().then(() => this.openRecorder(sampleRate))
    return this.opening
  }

  private async openRecorder(sampleRate?: number): Promise<void> {
    try {
      const audio = sampleRate ? { sampleRate, channelCount: 1 } : true
      const stream = await openMedia({ audio })
      const recorder = new MediaRecorder(stream, {
        ...(sampleRate && { audioBitsPerSecond: sampleRate * BITS_PER_SAMPLE }),
      })
      const sound = new AudioContext()
      const meter = sound.createAnalyser()
      sound.createMediaStreamSource(stream).connect(meter)
      const pieces: Blob[] = []
      recorder.addEventListener('dataavailable', ({ data }) => pieces.push(data))
      this.recorded = new Promise((resolve) =>
        recorder.addEventListener('stop', () => {
          // The microphone is only open while somebody records.
          for (const track of stream.getTracks()) track.stop()
          this.recording = new Blob(pieces, { type: recorder.mimeType })
          URL.revokeObjectURL(this.audio.src)
          this.audio.src = URL.createObjectURL(this.recording)
          this.meter = undefined
          resolve(sound.close())
        }),
      )
      this.meter = meter
      this.recorder = recorder
      recorder.start()
    } catch (error) {
      const refusal = { code: MICROPHONE_REFUSED, message: (error as Error).message }
      this.listener.onError(refusal)
      throw error
    }
  }

  pauseRecord(): void {
    this.recorder?.pause()
  }

  resumeRecord(): void {
    this.recorder?.resume()
  }

  /** How loud it is where somebody records, from 0 to 1. */
  level(): number {
    const samples = new Float32Array(this.meter?.fftSize ?? 0)
    this.meter?.getFloatTimeDomainData(samples)
    return samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
  }

  /** Resolves when the recording can be played, and when `keep` has it. */
  stopRecord(keep?: (recording: Blob) => Promise<void>): Promise<void> {
    this.stopped = this.endRecord().then(() => (this.recording ? keep?.(this.recording) : undefined))
    return this.stopped
  }

  private async endRecord(): Promise<void> {
    // Otherwise the microphone would open afterwards, and stay so. Whoever has started hears of a refusal.
    await this.opening?.catch(() => undefined)
    if (this.recorder && this.recorder.state !== 'inactive') this.recorder.stop()
    await this.recorded
  }

  /** Nobody may use the clip afterwards. */
  async release(): Promise<void> {
    this.audio.pause()
    await this.stopRecord()
    URL.revokeObjectURL(this.audio.src)
  }

  private prepare(): void {
    if (!this.audio.src) this.audio.src = this.address
  }
}
