// One side of a call: the pictures, the own sound and picture, and the connection to the other side.

import type { CallSignal, PeerId } from '../../../common/calls'
import type { Client } from '../../widget'
import { create } from '../kit/create'
import { closeLine, openLine, say, tellLine } from './lines'

export interface CallHandlers {
  onIncoming(): void
  onStart(): void
  onEnd(): void
  onError(text: string): void
}

const NO_MEDIA = 'Error on audio/video access'
const NO_CAPTURE = 'GetUserMedia not supported by your browser'
const NO_ANSWER = 'Nobody has answered'
const NO_PASS = 'This call has no valid pass'

/** Milliseconds that a call rings, and that the two sides may take to find each other once it is answered. */
const PATIENCE = 60_000

export class Call {
  readonly local = create('video', 'call__local')
  readonly remote = create('video', 'call__remote')
  readonly peerId: PeerId
  sendAudio = true
  sendVideo = true
  /** Whom the next call is for: another call, or a name that the pass allows. */
  remoteId = ''
  iceServers: RTCIceServer[] = []
  private media: MediaStream | undefined
  private connection: RTCPeerConnection | undefined
  /** The other side. It is a name until somebody answers for it. */
  private other: PeerId | undefined
  /** What a caller has said before his call was taken. */
  private waiting: CallSignal[] = []
  /** Ways to the other side that came before its answer. */
  private ways: (RTCIceCandidateInit | undefined)[] = []
  private isOffering = false
  private patience: number | undefined
  private readonly hangUpWithPage = (): void => this.end()

  constructor(
    private readonly client: Client,
    private readonly handlers: CallHandlers,
  ) {
    this.peerId = openLine(client, (signal) => this.hear(signal))
    client.mainFrame.lastWords.add(this.hangUpWithPage)
    for (const picture of [this.local, this.remote])
      Object.assign(picture, { autoplay: true, playsInline: true })
    this.local.muted = true
    this.local.hidden = true
  }

  get isRunning(): boolean {
    return this.connection !== undefined
  }

  /** What the app allows this call to do outside its session. */
  set pass(pass: string) {
    tellLine(this.client, { peerId: this.peerId, pass })
  }

  /** Takes the call that waits, or calls the other side. */
  async start(): Promise<void> {
    const to = this.waiting[0]?.from ?? this.remoteId
    if (!to || this.other) return
    this.other = to
    if (!(await this.takeMedia())) {
      // Others can still call, and whoever waits can still be answered.
      this.other = undefined
      return
    }
    if (this.other !== to) {
      // It has ended while its user was asked for the camera.
      if (!this.other) this.hangUp()
      return
    }
    this.connect()
    for (const signal of this.waiting.splice(0)) await this.answer(signal)
  }

  /** Sound and picture come and go while people talk. */
  change(sending: { sendAudio?: boolean; sendVideo?: boolean }): void {
    Object.assign(this, sending)
    this.followChange().catch((error: unknown) => this.fail(error))
  }

  private async followChange(): Promise<void> {
    if (!this.media) return
    const isMissing =
      (this.sendAudio && this.media.getAudioTracks().length === 0) ||
      (this.sendVideo && this.media.getVideoTracks().length === 0)
    if (isMissing && (await this.takeMedia())) this.sendMedia()
    for (const track of this.media.getAudioTracks()) track.enabled = this.sendAudio
    for (const track of this.media.getVideoTracks()) track.enabled = this.sendVideo
    this.local.hidden = !this.sendVideo
  }

  /** Also tells a caller who waits that nobody answers. */
  end(): void {
    const to = this.other ?? this.waiting[0]?.from
    if (to) say(this.client, { from: this.peerId, to, ends: true })
    this.hangUp()
  }

  close(): void {
    this.end()
    this.client.mainFrame.lastWords.delete(this.hangUpWithPage)
    closeLine(this.client, this.peerId)
  }

  private hangUp(): void {
    clearTimeout(this.patience)
    this.connection?.close()
    this.connection = undefined
    this.other = undefined
    this.waiting = []
    this.ways = []
    for (const track of this.media?.getTracks() ?? []) track.stop()
    this.media = undefined
    this.local.hidden = true
    this.local.srcObject = this.remote.srcObject = null
  }

  /** Nobody waits for ever, whatever has become of the other side. */
  private limitWait(): void {
    clearTimeout(this.patience)
    this.patience = window.setTimeout(() => {
      this.end()
      this.handlers.onEnd()
      this.handlers.onError(NO_ANSWER)
    }, PATIENCE)
  }

  private async takeMedia(): Promise<boolean> {
    if (!(navigator as Partial<Navigator>).mediaDevices) {
      this.handlers.onError(NO_CAPTURE)
      return false
    }
    const before = this.media
    try {
      const wanted = { audio: this.sendAudio, video: this.sendVideo }
      this.media =
        wanted.audio || wanted.video ? await navigator.mediaDevices.getUserMedia(wanted) : new MediaStream()
    } catch {
      this.handlers.onError(NO_MEDIA)
      return false
    }
    for (const track of before?.getTracks() ?? []) track.stop()
    this.local.srcObject = this.media
    this.local.hidden = !this.sendVideo
    return true
  }

  // --- The connection ---

  private connect(): void {
    this.limitWait()
    const connection = new RTCPeerConnection({ iceServers: this.iceServers })
    this.connection = connection
    connection.addEventListener('icecandidate', ({ candidate }) =>
      this.tell({ candidate: candidate?.toJSON() ?? null }),
    )
    connection.addEventListener('negotiationneeded', () => {
      this.isOffering = true
      connection
        .setLocalDescription()
        .then(() => this.tell({ description: connection.localDescription!.toJSON() }))
        .catch((error: unknown) => this.fail(error))
        .finally(() => (this.isOffering = false))
    })
    connection.addEventListener('track', ({ streams: [stream] }) => {
      if (!stream || this.remote.srcObject === stream) return
      this.remote.srcObject = stream
      this.handlers.onStart()
    })
    connection.addEventListener('connectionstatechange', () => {
      if (connection.connectionState === 'connected') clearTimeout(this.patience)
      // The other side has gone without a word.
      if (connection.connectionState === 'failed' && this.connection === connection) this.ended()
    })
    // A caller has offered already, so his call is answered first.
    if (this.waiting.length === 0) this.sendMedia()
  }

  /** Who sends nothing still wants to see and hear. */
  private sendMedia(): void {
    const { connection, media } = this
    if (!connection || !media) return
    for (const track of media.getTracks()) {
      const alike = connection.getTransceivers().filter(({ receiver }) => receiver.track.kind === track.kind)
      const transceiver = alike.find(({ sender }) => sender.track) ?? alike[0]
      if (transceiver) {
        transceiver.direction = 'sendrecv'
        transceiver.sender.setStreams(media)
        transceiver.sender.replaceTrack(track).catch((error: unknown) => this.fail(error))
      } else connection.addTrack(track, media)
    }
    for (const kind of ['audio', 'video'])
      if (!connection.getTransceivers().some(({ receiver }) => receiver.track.kind === kind))
        connection.addTransceiver(kind, { direction: 'recvonly' })
  }

  private tell(signal: Partial<CallSignal>): void {
    if (this.other) say(this.client, { ...signal, from: this.peerId, to: this.other })
  }

  private hear(signal: CallSignal): void {
    if (signal.isRefused) {
      if (this.other) this.ended()
      this.handlers.onError(NO_PASS)
      return
    }
    if (signal.answeredBy === this.peerId) return
    const ends = signal.ends ?? signal.answeredBy !== undefined
    if (this.other && signal.as === this.other) {
      // The first who says something has answered for that name. Elsewhere it stops ringing.
      this.tell({ answeredBy: signal.from })
      this.other = signal.from
    }
    if (signal.from === this.other) {
      if (ends) this.ended()
      else if (this.connection) this.answer(signal).catch((error: unknown) => this.fail(error))
      else this.waiting.push(signal)
      return
    }
    // Whoever talks already isn't disturbed by another caller.
    if (this.other) return
    const caller = this.waiting[0]?.from
    if (caller === undefined) {
      // A call begins with an offer. What else comes belongs to one that has been refused.
      if (signal.description?.type !== 'offer' || signal.isReply) return
      this.waiting.push(signal)
      this.limitWait()
      this.handlers.onIncoming()
    } else if (caller !== signal.from) return
    else if (ends) this.ended()
    else this.waiting.push(signal)
  }

  private async answer({ candidate, description }: CallSignal): Promise<void> {
    const { connection } = this
    if (!connection) return
    if (candidate !== undefined) {
      if (connection.remoteDescription) await connection.addIceCandidate(candidate ?? undefined)
      else this.ways.push(candidate ?? undefined)
    }
    if (!description) return
    // When both change something at once, the one with the greater id gives way.
    const collides =
      description.type === 'offer' && (this.isOffering || connection.signalingState !== 'stable')
    if (collides && this.peerId < this.other!) return
    await connection.setRemoteDescription(description)
    for (const way of this.ways.splice(0)) await connection.addIceCandidate(way)
    if (description.type !== 'offer') return
    this.sendMedia()
    await connection.setLocalDescription()
    this.tell({ description: connection.localDescription!.toJSON() })
  }

  private ended(): void {
    this.hangUp()
    this.handlers.onEnd()
  }

  private fail(error: unknown): void {
    this.handlers.onError(error instanceof Error ? error.name : String(error))
  }
}
