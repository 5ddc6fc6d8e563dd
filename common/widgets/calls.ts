import { does, given, told } from '../widgetMembers'
import type { WidgetRows } from '../widgetTable'

export interface LocalPicture {
  /** Of the widget's width: "25%". */
  width?: string
  /** "right bottom", "left top", "center center". */
  position?: string
  style?: Readonly<Record<string, string>>
}

export const callWidgets = {
  /** A call between two people. Without a pass it only reaches those who share the session. */
  WebRTC: {
    tag: 'div',
    words: 'call',
    tellsHidden: true,
    reports: { peerId: 'state' },
    properties: {
      localVideo: given<LocalPicture>(),
      sendAudio: { own: 'flag' },
      sendVideo: { own: 'flag' },
      /** It tells its own, and calls the one that it gets, or whoever answers for a name. */
      peerId: { own: 'text' },
      /** Lets it reach people with phones of their own. The cloud's part of the app makes it with `callPass`. */
      pass: { own: 'text' },
      /** Takes calls without asking. */
      autoRespond: { own: 'flag' },
      /** Servers that connect people in different networks. */
      iceServers: given<readonly { urls: string; username?: string; credential?: string }[]>(),
    },
    events: {
      onChange: told<object>(),
      onIncomingCall: told<object>(),
      onStartCall: told<object>(),
      onEndCall: told<object>(),
      onError: told<string>(),
      /** Nobody can call it until the app gives it another pass. A call that has begun goes on. */
      onPassEnd: told(),
    },
    methods: { startCall: does(), endCall: does(), restoreCall: does() },
  },
} as const satisfies WidgetRows
