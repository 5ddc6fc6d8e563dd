// The channel of a session whose screens are shown in a browser. The session runs on the cloud, but it has only the
// rights of a visitor, like a phone. Its documents are in a second session of the same process, which checks these
// rights. No network lies between the two.

import type { SyncEnvelope } from '../../../common/hostProtocol'
import { generateUID36 } from '../../../common/ids'
import { nextTurn } from '../../../common/turns'
import type { Session } from '../../session/session'
import type { OpenSocket } from './phoneSocket'

/** `toCloud`: takes messages as if they came from a phone's socket. */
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

/** Copies the message, so that neither session can reach objects of the other. */
function travelled(envelope: SyncEnvelope): SyncEnvelope {
  return JSON.parse(JSON.stringify(envelope)) as SyncEnvelope
}
