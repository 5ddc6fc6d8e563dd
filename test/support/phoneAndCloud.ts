// A phone and its cloud in one process. They are two applications. Their messages are those that a hosting process
// would pass on.

import { systemClock } from '../../common/clock'
import type { Clock, Timer } from '../../common/clock'
import { MOST_PHONE_BYTES } from '../../common/hostProtocol'
import type { MessageToHost, SyncEnvelope } from '../../common/hostProtocol'
import { generateUID36 } from '../../common/ids'
import { nextTurn } from '../../common/turns'
import { Application } from '../../runtime/application/application'
import { separateCallChains } from '../../runtime/database/postgres/callChainScope'
import { handleMessage } from '../../runtime/entry/hostLink'
import type { Session } from '../../runtime/session/session'
import { cloudSide } from '../../runtime/channel/cloud/cloudSide'
import type { OpenSocket } from '../../runtime/channel/phone/phoneSocket'
import { Sync } from '../../runtime/channel/sync'
import type { SyncPorts } from '../../runtime/channel/sync'

export interface PhoneAndCloud {
  phone: Session
  cloud: Application
  /** The cloud's session for the phone, whatever others the cloud has opened for its own work. */
  cloudSession: () => Session
  /** Cuts the phone's connection; it may connect again. */
  cut: () => void
  /** All messages in the order in which they were sent. */
  traffic: string[]
  /** While this is true, no new connection is possible. */
  unreachable: boolean
  /** While this is true, nothing comes through, and nobody notices. */
  silent: boolean
  /** While this is true, the cloud's answers get lost. */
  deaf: boolean
  /** Milliseconds by which the cloud's answers are late, whatever connection they take. */
  slowness: number
}

export interface LinkOptions {
  register?: (application: Application) => void
  clock?: Clock
  /** The number of cloud processes. Each new connection goes to the next one. */
  processes?: number
  /** The processes of several links, which hear what one of them tells all. Those of this link join them. */
  neighbours?: Application[]
}

export function linkPhoneAndCloud({
  register,
  clock = systemClock,
  processes = 1,
  neighbours = [],
}: LinkOptions = {}): PhoneAndCloud {
  const clouds = Array.from({ length: processes }, () => new Application({ offline: false }))
  const [cloud] = clouds as [Application]
  neighbours.push(...clouds)
  const phoneApplication = new Application({ offline: true })
  const sockets = new Map<string, Parameters<OpenSocket>[2]>()
  const servedBy = new Map<string, Application>()
  const toCloud = (sid: string, cnt: SyncEnvelope['cnt']): void => {
    const message = travelled({ type: 'sync' as const, sid: { sidsrv: sid }, cnt })
    nextTurn(() => handleMessage(servedBy.get(sid)!, message, NO_FILES))
  }

  const openSocket: OpenSocket = (_address, _timeout, events) => {
    const sid = generateUID36()
    const isOpen = (): boolean => sockets.get(sid) === events
    const close = (): void => {
      if (!sockets.delete(sid)) return
      toCloud(sid, { id: 'disconnect' })
      nextTurn(() => events.onEnd({ reason: 'closed' }))
    }
    if (link.unreachable) nextTurn(() => events.onEnd({ reason: 'error', error: new Error('unreachable') }))
    else {
      servedBy.set(sid, clouds[servedBy.size % processes]!)
      sockets.set(sid, events)
      if (!link.silent) nextTurn(() => isOpen() && events.onUp())
    }
    return {
      send({ cnt }) {
        if (!isOpen() || link.silent) return
        link.traffic.push(`> ${cnt.id}`)
        // As the host does with whoever sends too much at once.
        if (JSON.stringify(cnt).length > MOST_PHONE_BYTES) return cutSocket(sid)
        toCloud(sid, cnt)
      },
      close,
    }
  }

  for (const application of clouds) {
    application.host = {
      send(message: MessageToHost) {
        if (message.type === 'syncBroad')
          for (const each of neighbours) nextTurn(() => handleMessage(each, travelled(message), NO_FILES))
        if (message.type !== 'sync') return
        const events = sockets.get(message.sid.sidsrv)
        link.traffic.push(`< ${message.cnt.id}`)
        if (message.cnt.id === 'disconnect') cutSocket(message.sid.sidsrv)
        else if (events && !(link.deaf && message.cnt.id === 'msg')) {
          const arrive = (): void => events.onEnvelope(travelled(message))
          if (link.slowness > 0) clock.start(link.slowness, arrive)
          else nextTurn(arrive)
        }
      },
      exit() {},
    }
    application.parentType = 'master'
    separateCallChains(application)
    application.createSync = (session) => {
      const channel = new Sync(session, { openSocket, clock, cloudSide })
      channel.dataStore = application.databaseList[0]
      return channel
    }
    register?.(application)
  }
  const onAnswer: SyncPorts['onAnswer'] = (_cloud, listener) => {
    let timer: Timer
    const ask = (wasSilent: boolean): void => {
      timer = clock.start(link.slowness + 100, () =>
        link.silent || link.unreachable ? ask(true) : listener(wasSilent),
      )
    }
    ask(false)
    return () => clock.stop(timer)
  }
  phoneApplication.createSync = (session) =>
    new Sync(session, { openSocket, mostBytes: MOST_PHONE_BYTES, clock, onAnswer })
  register?.(phoneApplication)
  const phone = phoneApplication.createSession()
  phone.proxy = { send() {} }
  phone.sync!.serverUrl = 'cloud'

  function cutSocket(sid: string): void {
    const events = sockets.get(sid)
    if (!sockets.delete(sid)) return
    toCloud(sid, { id: 'disconnect' })
    nextTurn(() => events!.onEnd({ reason: 'closed' }))
  }

  const link: PhoneAndCloud = {
    phone,
    cloud,
    cloudSession: () =>
      [...servedBy].flatMap(([sid, application]) => application.sessionMap.get(sid) ?? []).at(-1)!,
    cut: () => [...sockets.keys()].forEach(cutSocket),
    traffic: [],
    unreachable: false,
    silent: false,
    deaf: false,
    slowness: 0,
  }
  return link
}

/** Records everything that the cloud sends to the phone. */
export function listen(link: PhoneAndCloud, heard: string[]): PhoneAndCloud {
  const host = link.cloud.host!
  link.cloud.host = {
    ...host,
    send(message) {
      heard.push(JSON.stringify(message))
      host.send(message)
    },
  }
  return link
}

const NO_FILES = {
  createFileDriver: (): never => {
    throw new Error('This test has no files')
  },
}

/** Copies the message, so that neither side can reach objects of the other. */
function travelled<T>(message: T): T {
  return JSON.parse(JSON.stringify(message)) as T
}
