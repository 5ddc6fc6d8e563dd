// How two renderers of one session find each other for a call. The session passes it on and doesn't read it.

/** "renderer/call": the call of a widget has the widget's id, the one of a shared session none. */
export type PeerId = string

export interface CallSignal {
  from: PeerId
  to: PeerId
  /** The other side has hung up. */
  ends?: true
  description?: { type: 'offer' | 'answer' | 'pranswer' | 'rollback'; sdp?: string }
  candidate?: object | null
}
