// How two renderers find each other for a call. What is between them passes it on.

/** Each call draws its own, so that nobody guesses it. */
export type PeerId = string

export interface CallSignal {
  from: PeerId
  /** Another call, or the name under which an app lets people be called. Several may have the same name. */
  to: string
  /** The other side has hung up. */
  ends?: true
  /** With `ends`: only this phone has gone. Others with its name may still answer. */
  isGone?: true
  /** Of those with that name, this one has answered. */
  answeredBy?: PeerId
  description?: { type: 'offer' | 'answer' | 'pranswer' | 'rollback'; sdp?: string }
  candidate?: object | null
  /** The cloud writes it: the name of the caller, or of whoever answers. */
  as?: string
  /** The cloud writes it: the sender may only answer. */
  isReply?: boolean
  /** The cloud writes it, without a sender: this call has no valid pass. */
  isRefused?: true
  /** The same: it has rung somebody too often, who doesn't hear it now. Its pass is still good for others. */
  hasRungTooOften?: true
  /** The same: its pass has ended, so nobody can call it any more. */
  hasPassEnded?: true
}

/** What a renderer says of a call. */
export interface CallLine {
  readonly peerId: PeerId
  /** It may reach other sessions with this pass, which the app has given it. Without one it stays in its own. */
  readonly pass?: string
  readonly isClosed?: boolean
}
