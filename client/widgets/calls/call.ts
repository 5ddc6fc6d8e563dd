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
  onPassEnd?(): void
}

const NO_MEDIA = 'Error on audio/video access'
const NO_CAPTURE = 'GetUserMedia not supported by your browser'
const NO_ANSWER = 'Nobody has answered'
const NO_PASS = 'This call has no valid pass'
const TOO_OFTEN = 'Called too often'

/** Milliseconds that a call rings, and that the two sides may take to find each other once it is answered. */
const PATIENCE = 60_000
/** Callers who wait until this call is free, and what each may say meanwhile. */
const MOST_CALLERS = 10
const MOST_SAID = 100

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
  /** What each caller has said before his call is taken. The first of them rings. */
  private readonly callers = new Map<PeerId, CallSignal[]>()
  /** Calls that are over. What was asked for one of them no longer counts. */
  private pastCalls = 0
  /** Ways to the other side that came before its answer. */
  private ways: (RTCIceCandidateInit | undefined)[] = []
  private isOffering = false
  private patience: number | undefined
  private readonly leaveWithPage = (): void => this.leave()

  constructor(
    private readonly client: Client,
    private readonly handlers: CallHandlers,
  ) {
    this.peerId = openLine(client, (signal) => this.hear(signal))
    client.mainFrame.lastWords.add(this.leaveWithPage)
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

  /** Takes the call that rings, or calls the other side. */
  async start(to = this.ringing ?? this.remoteId): Promise<void> {
    if (!to || this.other) return
    this.other = to
    const { pastCalls } = this
    const hasMedia = await this.takeMedia()
    // It has ended while its user was asked for the camera.
    if (pastCalls !== this.pastCalls) return
    if (hasMedia) await this.connect()
    // Others can still call, and whoever rings can still be answered.
    else this.other = undefined
  }

  /** Calls the other side anew. Whoever waits until this call is free goes on waiting. */
  async restore(): Promise<void> {
    this.hangUp()
    await this.start(this.remoteId)
  }

  /** Sound and picture come and go while people talk. */
  change(sending: { sendAudio?: boolean; sendVideo?: boolean }): void {
    Object.assign(this, sending)
    this.followChange().catch((error: unknown) => this.fail(error))
  }

  private async followChange(): Promise<void> {
    if (!this.media) return
    this.showSending()
    if (await this.takeMedia()) this.sendMedia()
  }

  /** Also tells the caller who rings that nobody answers. */
  end(): void {
    this.hangUp()
    this.ring()
  }

  close(): void {
    this.leave()
    this.client.mainFrame.lastWords.delete(this.leaveWithPage)
    closeLine(this.client, this.peerId)
  }

  /** Whoever rings here may still be answered on another phone. */
  private leave(): void {
    for (const to of this.callers.keys()) {
      say(this.client, { from: this.peerId, to, ends: true, isGone: true })
      if (to === this.other) this.other = undefined
    }
    this.callers.clear()
    this.hangUp()
  }

  private hangUp(): void {
    const to = this.other ?? this.ringing
    if (to) say(this.client, { from: this.peerId, to, ends: true })
    this.forget(to)
  }

  private forget(other: PeerId | undefined): void {
    clearTimeout(this.patience)
    this.pastCalls += 1
    this.connection?.close()
    this.connection = undefined
    this.other = undefined
    if (other) this.callers.delete(other)
    this.ways = []
    for (const track of this.media?.getTracks() ?? []) track.stop()
    this.media = undefined
    this.local.hidden = true
    this.local.srcObject = this.remote.srcObject = null
  }

  private get ringing(): PeerId | undefined {
    const [first] = this.callers.keys()
    return first
  }

  private ring(): void {
    if (this.other || !this.ringing) return
    this.limitWait()
    this.handlers.onIncoming()
  }

  /** Nobody waits for ever, whatever has become of the other side. */
  private limitWait(): void {
    clearTimeout(this.patience)
    this.patience = window.setTimeout(() => {
      this.hangUp()
      this.handlers.onEnd()
      this.handlers.onError(NO_ANSWER)
      this.ring()
    }, PATIENCE)
  }

  /** Adds what the call should send and doesn't have yet. It stays one stream, or both sides would agree on it without end. */
  private async takeMedia(): Promise<boolean> {
    const { pastCalls } = this
    const lacks = (kind: string): boolean => !this.media?.getTracks().some((track) => track.kind === kind)
    const wanted = { audio: this.sendAudio && lacks('audio'), video: this.sendVideo && lacks('video') }
    let taken: MediaStreamTrack[] = []
    if (wanted.audio || wanted.video) {
      if (!(navigator as Partial<Navigator>).mediaDevices) {
        this.handlers.onError(NO_CAPTURE)
        return false
      }
      try {
        taken = (await navigator.mediaDevices.getUserMedia(wanted)).getTracks()
      } catch {
        if (pastCalls === this.pastCalls) this.handlers.onError(NO_MEDIA)
        return false
      }
    }
    const isOver = pastCalls !== this.pastCalls
    if (!isOver) this.media ??= new MediaStream()
    for (const track of taken)
      if (!isOver && lacks(track.kind)) this.media!.addTrack(track)
      else track.stop()
    if (isOver) return false
    this.local.srcObject = this.media!
    this.showSending()
    return true
  }

  private showSending(): void {
    for (const track of this.media?.getTracks() ?? [])
      track.enabled = track.kind === 'audio' ? this.sendAudio : this.sendVideo
    this.local.hidden = !this.sendVideo
  }

  // --- The connection ---

  private async connect(): Promise<void> {
    this.limitWait()
    const connection = new RTCPeerConnection({ iceServers: this.iceServers })
    this.connection = connection
    this.isOffering = false
    connection.addEventListener('icecandidate', ({ candidate }) =>
      this.tell({ candidate: candidate?.toJSON() ?? null }),
    )
    connection.addEventListener('negotiationneeded', () => {
      this.isOffering = true
      connection
        .setLocalDescription()
        .then(() => this.tell({ description: connection.localDescription!.toJSON() }))
        .catch((error: unknown) => this.connection === connection && this.fail(error))
        .finally(() => {
          if (this.connection === connection) this.isOffering = false
        })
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
    const said = this.callers.get(this.other!)
    this.callers.delete(this.other!)
    // A caller has offered already, so his call is answered first.
    if (!said) this.sendMedia()
    for (const signal of said ?? []) await this.answer(signal)
  }

  /** Who sends nothing still wants to see and hear. */
  private sendMedia(): void {
    const { connection, media } = this
    if (!connection || !media) return
    for (const track of media.getTracks()) {
      const alike = connection.getTransceivers().filter(({ receiver }) => receiver.track.kind === track.kind)
      if (alike.some(({ sender }) => sender.track === track)) continue
      const [transceiver] = alike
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
    const { from, as, answeredBy, hasPassEnded, hasRungTooOften, isGone, isRefused } = signal
    if (hasPassEnded || hasRungTooOften || isRefused) {
      this.hearCloud(signal)
      return
    }
    if (answeredBy === this.peerId) return
    const ends = signal.ends ?? answeredBy !== undefined
    if (this.other && as === this.other) {
      // Others of that name still ring.
      if (isGone) return
      // The first who says something has answered for that name. Elsewhere it stops ringing.
      this.tell({ answeredBy: from })
      this.other = from
    }
    if (from !== this.other) {
      if (ends) this.lose(from)
      else this.keep(signal)
    } else if (ends) this.ended()
    else if (this.connection) this.answer(signal).catch((error: unknown) => this.fail(error))
    else this.keep(signal)
  }

  private hearCloud({ hasPassEnded, hasRungTooOften }: CallSignal): void {
    // Whoever talks already needs nobody in between.
    const isCalling = this.other !== undefined && this.connection?.connectionState !== 'connected'
    if (isCalling && !hasPassEnded) {
      this.ended()
      this.handlers.onError(hasRungTooOften ? TOO_OFTEN : NO_PASS)
    } else if (!hasRungTooOften) this.handlers.onPassEnd?.()
  }

  /** Whoever talks already isn't disturbed by another caller, who rings when this call is free. */
  private keep(signal: CallSignal): void {
    const { from, description, isReply } = signal
    const said = this.callers.get(from)
    if (said) {
      if (said.length < MOST_SAID) said.push(signal)
      return
    }
    // A call begins with an offer. What else comes belongs to one that has been refused.
    if (description?.type !== 'offer' || isReply || this.callers.size >= MOST_CALLERS) return
    this.callers.set(from, [signal])
    if (this.callers.size === 1) this.ring()
  }

  /** The caller has hung up, or somebody else has answered him. */
  private lose(caller: PeerId): void {
    const hasRung = !this.other && this.ringing === caller
    this.callers.delete(caller)
    if (!hasRung) return
    clearTimeout(this.patience)
    this.handlers.onEnd()
    this.ring()
  }

  private async answer(signal: CallSignal): Promise<void> {
    const { connection } = this
    const { candidate, description } = signal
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
    if (collides && !connection.currentRemoteDescription) {
      // Chromium no longer looks for ways once it has taken back an offer that it had just made. So this becomes a new call.
      connection.close()
      this.callers.set(this.other!, [signal])
      await this.connect()
      return
    }
    await connection.setRemoteDescription(description)
    for (const way of this.ways.splice(0)) await connection.addIceCandidate(way)
    if (description.type !== 'offer') return
    this.sendMedia()
    await connection.setLocalDescription()
    this.tell({ description: connection.localDescription!.toJSON() })
  }

  private ended(): void {
    this.forget(this.other)
    this.handlers.onEnd()
    this.ring()
  }

  private fail(error: unknown): void {
    this.handlers.onError(error instanceof Error ? error.name : String(error))
  }
}
