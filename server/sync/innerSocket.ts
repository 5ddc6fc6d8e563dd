// The channel of a session whose screens are shown in a browser. It runs on the cloud, but it is a visitor like a phone:
// its documents live in another session, which asks for the same rights. Both are in this process, so no network lies
// between them.

import type { SyncEnvelope } from '../../common/hostProtocol'
import { generateUID36 } from '../../common/ids'
import { nextTurn } from '../../common/turns'
import type { Session } from '../session/session'
import type { OpenSocket } from './phoneSocket'

/** `toCloud`: handles what a phone's socket would bring. */
export function innerSocket(
  { application, device }: Session,
  toCloud: (envelope: SyncEnvelope) => void,
): OpenSocket {
  return (_address, _timeout, events) => {
    const sid = { sidsrv: generateUID36() }
    const { innerChannels } = application
    const send = (cnt: SyncEnvelope['cnt']): void => {
      const request = { remoteAddress: device.ipAddress }
      nextTurn(() => toCloud(travelled({ sid, cnt, request })))
    }
    const close = (): void => {
      if (!innerChannels.delete(sid.sidsrv)) return
      send({ id: 'disconnect' })
      nextTurn(() => events.onEnd({ reason: 'closed' }))
    }
    innerChannels.set(sid.sidsrv, (envelope) => {
      if (envelope.cnt.id === 'disconnect') close()
      else nextTurn(() => events.onEnvelope(travelled(envelope)))
    })
    nextTurn(() => innerChannels.has(sid.sidsrv) && events.onUp())
    return { send: ({ cnt }) => innerChannels.has(sid.sidsrv) && send(cnt), close }
  }
}

/** Neither session gets hold of what the other one has in memory. */
function travelled(envelope: SyncEnvelope): SyncEnvelope {
  return JSON.parse(JSON.stringify(envelope)) as SyncEnvelope
}
