// Lets several renderers show one session. The first belongs to the owner; those that join belong to guests. The app
// may connect them by a video call.

import { msgTypeMap } from '../../common/hostProtocol'
import { generateUID36 } from '../../common/ids'
import type { PropertyChange } from '../../common/protocol'
import type { ClientSettings } from '../../common/screens'
import type { Session } from './session'

export class Guests {
  /** The number of guests that have joined so far. */
  private joined = 0
  private ownerPeerId: string | undefined
  /** The clients whose pages are open, the owner's among them. */
  private readonly open = new Set<string>()
  /** Clients that can't change any field. */
  private readonly readers = new Set<string>()

  constructor(private readonly session: Session) {}

  pageOpened(): void {
    if (this.session.cid) this.open.add(this.session.cid)
  }

  pageClosed(): void {
    this.open.delete(this.session.cid ?? '')
  }

  isOpen(client: string | undefined): boolean {
    return this.open.has(client ?? '')
  }

  join(): void {
    const { session } = this
    const isPreview = session.application.parentType === 'ide'
    const settings: ClientSettings = {
      clientRole: isPreview ? 'rw' : 'ro',
      ownerStream: isPreview ? '' : 'a',
      guestStream: isPreview ? '' : 'av',
      ownerPeerId: this.ownerPeerId,
      webRTCsettings: session.webRTCsettings,
    }
    session.onConnectingClient?.(settings)
    if (session.cid && settings.clientRole === 'ro') this.readers.add(session.cid)
    session.setClientProperties(settings, 'guest')
    // With the first guest, the renderer that was there becomes the owner's.
    if (this.joined === 0) session.queue.forAll(() => session.setClientProperties(settings, 'owner'))
    this.joined += 1
  }

  /** The owner's page was loaded again, and doesn't know any more that others see what it shows. */
  ownerReturned(): void {
    if (this.joined === 0) return
    const { webRTCsettings } = this.session
    // A call has ended with the page before.
    const silence = { ownerStream: '', guestStream: '', ownerPeerId: undefined }
    this.session.setClientProperties({ clientRole: 'rw', ...silence, webRTCsettings }, 'owner')
  }

  /** Whether the client whose message is being handled may only read. */
  isReader(): boolean {
    return this.readers.has(this.session.cid ?? '')
  }

  /** The owner's renderer has told how it can be called. */
  ownerChanged({ name, value }: PropertyChange): void {
    if (name !== 'ownerPeerId') return
    this.ownerPeerId = String(value)
    this.session.sendCommands([{ id: 'callOwner', cnt: this.ownerPeerId }])
  }

  closeAll(): void {
    this.forget()
    this.session.sendCommands([{ id: 'closeGuest' }])
  }

  left(): void {
    this.joined = Math.max(this.joined - 1, 0)
    if (this.joined > 0) return
    this.forget()
    this.session.sendCommands([{ id: 'closeOwnerRtc' }])
  }

  private forget(): void {
    this.joined = 0
    this.ownerPeerId = undefined
  }
}

/** The address with which one more renderer can join the session. */
export function connectionUrl({ application, id: sid }: Session): string {
  const { serverUrl, name, parentType, id } = application
  if (parentType === 'ide')
    return `${serverUrl}/app/client/preview.html?appUrl=/${sid}/${id.replaceAll('/', '-')}/run`
  const ctoken = generateUID36()
  application.sendToHost({ type: msgTypeMap.cTokenOp, sid, cnt: { op: 'add', ctoken } })
  return `${serverUrl}/${name}/?sid=${sid}&ctoken=${ctoken}`
}
