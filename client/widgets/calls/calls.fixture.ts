// Some phones in one page, each with a call, and what lies between them. Everybody may call everybody by his name.

import type { CallSignal, PeerId } from '../../../common/calls'
import type { ClientEvent, PropertyChange } from '../../../common/protocol'
import { startClient } from '../base/widgets.fixture'
import type { Fixture } from '../base/widgets.fixture'
import { installCalls } from './install'

interface Phone {
  readonly owner: string
  readonly fixture: Fixture
  peerId: PeerId
  isClosed?: boolean
  /** Its call has reached the other side, which may have told nobody. */
  hasCalled?: boolean
  readonly heard: string[]
}

const phones: Phone[] = []
/** Milliseconds that a word takes to the other side. */
const DISTANCE = 5
/** Until then nothing arrives. */
let hold: Promise<void> = Promise.resolve()

/** Several phones may have the same owner. Gives the number of this one. */
export function openPhone(owner: string): number {
  const fixture = startClient()
  installCalls(fixture.client)
  const phone: Phone = { owner, fixture, peerId: '', heard: [] }
  const take = ({ id, content }: ClientEvent): void => {
    if (id === 'callSignal')
      setTimeout(() => {
        hold.then(() => passOn(phone, content as CallSignal)).catch(reportError)
      }, DISTANCE)
    else if (id === 'chgProp') phone.peerId = String((content as PropertyChange).value)
    else if (id.startsWith('on')) phone.heard.push(id === 'onError' ? String(content) : id)
  }
  fixture.client.setProxy({ send: (_sender, events) => events.forEach(take) })
  const events = ['onIncomingCall', 'onStartCall', 'onEndCall', 'onError', 'onPassEnd']
  const elements = [{ class: 'WebRTC', id: 'call', pass: 'all', events }]
  fixture.run([{ id: 'openView', cnt: { id: 'view', elements } }])
  return phones.push(phone) - 1
}

function passOn(from: Phone, signal: CallSignal): void {
  from.hasCalled = true
  for (const { owner, peerId, fixture, isClosed } of phones)
    if (!isClosed && peerId !== from.peerId && [owner, peerId].includes(signal.to))
      fixture.run([{ id: 'callSignal', cnt: { ...signal, to: peerId, as: from.owner } }])
}

export function change(phone: number, properties: object): void {
  phones[phone]!.fixture.run([{ obj: 'call', id: 'updateElement', cnt: properties }])
}

export function tell(phone: number, method: 'startCall' | 'endCall' | 'restoreCall'): void {
  phones[phone]!.fixture.run([{ obj: 'call', id: method, cnt: { params: [] } }])
}

export function call(phone: number, peerId: string): void {
  change(phone, { peerId })
  tell(phone, 'startCall')
}

export function hasCalled(phone: number): boolean {
  return phones[phone]!.hasCalled === true
}

export function closePage(phone: number): void {
  for (const say of phones[phone]!.fixture.client.mainFrame.lastWords) say()
  phones[phone]!.isClosed = true
}

/** The cloud itself says something to the phone's call. */
export function hearCloud(phone: number, word: Partial<CallSignal>): void {
  const { fixture, peerId } = phones[phone]!
  fixture.run([{ id: 'callSignal', cnt: { ...word, to: peerId } }])
}

/** The other's offer arrives while the second phone, which gives way by its greater id, is making one. */
export function callAtOnce(): void {
  const [first, second] = phones[0]!.peerId < phones[1]!.peerId ? [0, 1] : [1, 0]
  let made = 0
  hold = new Promise((resolve) => {
    window.RTCPeerConnection = class extends RTCPeerConnection {
      override setLocalDescription(): Promise<void> {
        made += 1
        if (made === 2) resolve()
        return super.setLocalDescription()
      }
    }
  })
  call(first, phones[second]!.owner)
  call(second, phones[first]!.owner)
}

/** What each phone has told its app last, with the width of the picture that it shows. */
export function shown(): string[] {
  return phones.map(({ heard, fixture }) => {
    const { videoWidth } = fixture.client.root.querySelector<HTMLVideoElement>('.call__remote')!
    return `${heard.at(-1) ?? 'quiet'}${videoWidth > 0 ? ' picture' : ''}`
  })
}
