// The call between the owner of a session and a guest, in a small window over the app.

import type { CallSignal, PeerId } from '../../../common/calls'
import { asRecord, isRecord } from '../../../common/values'
import type { Client } from '../../widget'
import { addStyle, create } from '../kit/create'
import { setIcon } from '../kit/icons'
import { Call } from './call'
import { passOn } from './lines'
import { ownWords } from '../kit/ownWords'

interface Sending {
  sendVideo: boolean
  sendAudio: boolean
}

export class CallPopup {
  /**
   * Set by open() and cleared by end(). Without it call(), restore() and start() do nothing.
   */
  private call_: Call | undefined
  /**
   * A field and not a method, because lastWords must be given the very same function when it is
   * added and when it is deleted, with `this` bound.
   */
  private readonly leaveWithPage = (): void => this.tellSession()
  private readonly bar = create('div', 'rtc-controls-box')
  private readonly videos = create('div', 'dialog-int call')
  private readonly box = create('div', 'rtc-popup-default', this.videos, this.bar)

  constructor(private readonly client: Client) {}

  /** `settings`: styles of the parts, as class words or as JSON, and the id of the node that holds the window. */
  open(sending: Sending, settings: unknown): void {
    // Opening again while a call stands changes nothing, not even what is sent or the styles.
    // end() has to come first.
    if (this.call_) return
    const call = new Call(this.client, {
      onIncoming: () => this.start(),
      onStart: () => (this.box.hidden = false),
      onEnd: () => this.hide(),
      onError: (text) => console.warn(`The call of this session failed: ${text}`),
    })
    this.call_ = call
    this.client.mainFrame.lastWords.add(this.leaveWithPage)
    // The values must be on the call before drawBar(), whose buttons read sendVideo and sendAudio
    // from it for their first look.
    Object.assign(call, sending)
    this.videos.replaceChildren(call.remote, call.local)
    this.drawBar(call)
    // The window joins the page hidden. onStart shows it and onEnd hides it again, while `call_`
    // stays, so a later start() uses the same call.
    this.box.hidden = true
    const { iceServers, parent, style } = asRecord(settings)
    if (Array.isArray(iceServers)) call.iceServers = iceServers as RTCIceServer[]
    const place = typeof parent === 'string' ? document.getElementById(parent) : null
    if (place) this.moveTo(place)
    else this.client.root.append(this.box)
    // dress() reads the pictures of `call_` without checking it, so it may run only after `call_`
    // is set.
    if (isRecord(style)) this.dress(style)
    // The session tells the guests whom to call.
    if (this.client.clientType === 'owner')
      this.client.mainFrame.sendEvents([
        { id: 'chgProp', content: { name: 'ownerPeerId', value: call.peerId, clid: this.client.id } },
      ])
  }

  call(peerId: PeerId): void {
    if (!this.call_) return
    this.call_.remoteId = peerId
    this.start()
  }

  restore(): void {
    // Only a guest's running call is restored. For the owner, or when nothing runs, this does
    // nothing.
    if (!this.call_?.isRunning || this.client.clientType === 'owner') return
    this.call_.restore().catch(reportError)
  }

  end(): void {
    // Without this, leaving the page later would tell the session once more about a call that has
    // already ended here.
    this.client.mainFrame.lastWords.delete(this.leaveWithPage)
    this.call_?.close()
    this.call_ = undefined
    this.box.remove()
  }

  moveTo(node: HTMLElement): void {
    // This replaces all classes of the window, also rtc-popup-default. That is why open() moves it
    // before dress() adds the styles that were asked for.
    this.box.className = 'rtc-popup-custom'
    node.append(this.box)
  }

  hear(signal: CallSignal): void {
    passOn(this.client, signal)
  }

  private start(): void {
    this.call_?.start().catch(reportError)
  }

  private hide(): void {
    this.box.hidden = true
  }

  private drawBar(call: Call): void {
    const toggle = (name: keyof Sending, icon: string, label: string): HTMLElement => {
      const button = this.drawButton(icon, label)
      // The look is read from the call each time, not kept in the button. The class marks what is
      // switched off: with sendVideo false the button has the class, and ariaPressed is "false".
      const show = (): void => {
        button.classList.toggle('rtc-icon-selected', !call[name])
        button.ariaPressed = String(call[name])
      }
      button.addEventListener('click', () => {
        call.change({ [name]: !call[name] })
        show()
      })
      show()
      return button
    }
    const close = this.drawButton('close', ownWords('Chiudi la chiamata', 'End the call'))
    close.addEventListener('click', () => this.leave())
    this.bar.replaceChildren(
      toggle('sendVideo', 'videocam', 'Video'),
      toggle('sendAudio', 'mic', ownWords('Microfono', 'Microphone')),
      close,
    )
  }

  private drawButton(icon: string, label: string): HTMLButtonElement {
    const picture = create('ion-icon')
    setIcon(this.client, picture, icon)
    const button = create('button', 'rtc-icon', picture)
    button.ariaLabel = label
    return button
  }

  /** The owner ends the call for all. The session answers with what they do then. */
  private leave(): void {
    const { clientType, exitUrl } = this.client
    this.tellSession()
    // The owner's window stays open until the session answers. A guest doesn't wait: the call ends
    // here at once.
    if (clientType === 'owner') return
    this.end()
    // Only a full http or https address is followed. With a relative one the guest stays on this
    // page.
    if (/^https?:/.test(exitUrl)) location.assign(exitUrl)
  }

  private tellSession(): void {
    const { clientType, mainFrame } = this.client
    // Used both by the close button and when the page is left, so the session hears the same event
    // either way. Which one it is depends on the side: the owner's concerns all guests, a guest's
    // only that guest.
    mainFrame.sendEvents([{ id: clientType === 'owner' ? 'closeAllGuests' : 'onDisconnectingGuest' }])
  }

  private dress(style: Record<string, unknown>): void {
    const nodes = {
      popup: this.box,
      localVideo: this.call_!.local,
      remoteVideo: this.call_!.remote,
      videosContainer: this.videos,
      toolbar: this.bar,
    }
    for (const [part, node] of Object.entries(nodes)) {
      const look = style[part]
      // A string with a colon is read as JSON and set inline: {"width":"200px"} sets the node's
      // width. Other values, such as class words, go to addStyle().
      if (typeof look === 'string' && look.includes(':')) Object.assign(node.style, JSON.parse(look))
      else addStyle(node, look)
    }
  }
}
