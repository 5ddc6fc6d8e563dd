// A call on a screen. The app decides whom it is for, and when it begins.

import { plainText } from '../../../common/texts'
import { isRecord } from '../../../common/values'
import { callWidgets } from '../../../common/widgets/calls'
import type { LocalPicture } from '../../../common/widgets/calls'
import { declareCommands, declareProperties, Element, elementCommands } from '../../widget'
import type { ElementDescription, PropertyTable } from '../../widget'
import { create } from '../kit/create'
import { rowProperties } from '../kit/tableWidgets'
import { Call } from './call'

const commands = declareCommands<WebRTC>(['startCall', 'endCall', 'restoreCall'], elementCommands)
const properties = declareProperties<WebRTC>({
  ...rowProperties(callWidgets.WebRTC),
  // Anything but a record leaves the local picture where it is.
  localVideo: ({ call }, settings: unknown) => isRecord(settings) && placeLocal(call.local, settings),
  // Only an explicit false stops the sending, here and for video; null or undefined switches it
  // on. autoRespond is the reverse: only true turns it on.
  sendAudio: ({ call }, isOn: unknown) => call.change({ sendAudio: isOn !== false }),
  sendVideo: ({ call }, isOn: unknown) => call.change({ sendVideo: isOn !== false }),
  // Written by the app, peerId is whom to call. The event of the same name that build() sends
  // carries this side's own id instead.
  peerId: ({ call }, id: unknown) => (call.remoteId = plainText(id ?? '')),
  pass: ({ call }, pass: unknown) => (call.pass = plainText(pass ?? '')),
  autoRespond: (widget, isOn: unknown) => (widget.autoRespond = isOn === true),
  iceServers: ({ call }, servers: unknown) => (call.iceServers = (servers ?? []) as RTCIceServer[]),
})

export class WebRTC extends Element {
  autoRespond = false
  /**
   * Made with the widget and not at startCall(), so that the properties can set it up and its id
   * can be told before anything starts.
   */
  readonly call = new Call(this.client, {
    onIncoming: () => {
      // The app hears of the call first, also when autoRespond then answers it without waiting for
      // the app.
      this.tell('onIncomingCall', {})
      if (this.autoRespond) this.startCall()
    },
    onStart: () => this.tell('onStartCall', {}),
    onEnd: () => this.tell('onEndCall', {}),
    onError: (text) => this.tell('onError', text),
    onPassEnd: () => this.tell('onPassEnd', undefined),
  })

  override get commands(): ReadonlySet<string> {
    return commands
  }

  override get properties(): PropertyTable {
    return properties
  }

  protected override get ownEvents(): readonly string[] {
    return Object.keys(callWidgets.WebRTC.events)
  }

  protected override createNode(): HTMLElement {
    return create('div', 'call', this.call.remote, this.call.local)
  }

  override build(description: ElementDescription): void {
    super.build(description)
    // The app can't know the id that this side got, so it is told as a change of a property.
    // onChange follows only if the app asked for it.
    this.client.mainFrame.sendEvents([
      this.changeEvent('peerId', this.call.peerId),
      ...this.eventIfAsked('onChange', {}),
    ])
  }

  startCall(): void {
    this.follow(this.call.start())
  }

  endCall(): void {
    this.call.end()
  }

  /** Only whoever has called can call again. */
  restoreCall(): void {
    if (this.call.isRunning && this.call.remoteId) this.follow(this.call.restore())
  }

  override close(firstLevel?: boolean, triggerAnimation?: boolean): void {
    // The call ends before the base class takes the widget down, as its callbacks still speak
    // through the widget.
    this.call.close()
    super.close(firstLevel, triggerAnimation)
  }

  private follow(work: Promise<void>): void {
    // Commands return before the work is done, so a failure can't reach their caller. It becomes
    // an onError event instead of an unhandled rejection.
    work.catch((error: unknown) => this.tell('onError', String(error)))
  }

  private tell(event: string, content: unknown): void {
    // The one place that checks whether the app asked for an event, so the callbacks of the call
    // needn't do it.
    if (this.asked.has(event)) this.sendEvent(event, content)
  }
}

/**
 * Words that aren't here, such as right and bottom, become 'end' in placeLocal().
 */
const SIDES: Readonly<Record<string, string>> = { left: 'start', top: 'start', center: 'center' }

function placeLocal({ style }: HTMLElement, { width, position, style: more }: LocalPicture): void {
  if (width) style.width = width
  if (position) {
    // The position names the side across first, but placeSelf wants the vertical one first: 'left
    // bottom' becomes 'end start'. A lone 'center' is taken as across, with bottom as the default,
    // and gives 'end center'.
    const [across = 'right', down = 'bottom'] = position.split(' ')
    style.placeSelf = `${SIDES[down] ?? 'end'} ${SIDES[across] ?? 'end'}`
  }
  // Applied last, so that the app's own styles win over the width and the place set above.
  Object.assign(style, more)
}
