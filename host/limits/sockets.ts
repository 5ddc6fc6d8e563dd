// Rules for every socket, whoever is at its other end: only texts come in, and nobody can keep this process busy or fill
// its memory.

import type { Server as HttpServer } from 'node:http'
import type { IncomingMessage } from 'node:http'
import { Server } from 'socket.io'
import { Decoder, Encoder, PacketType, protocol } from 'socket.io-parser'
import type { Packet } from 'socket.io-parser'
import { MOST_PHONE_BYTES } from '../../common/hostProtocol'
import { networkOf } from '../../common/networks'
import { Crowd } from './crowd'
import { Intake } from './intake'
import { logOfPhone } from '../log'
import { cutOff, Outflow } from './outflow'
import type { Outlet } from './outflow'
import { Pace } from './pace'

/** Sockets that may be open from one network at a time. All customers of a mobile carrier may share one. */
const MOST_OF_NETWORK = 5000

/** New sockets a second from one network. Each costs the processes one or two milliseconds. */
const PACE = 500
/** Milliseconds that a new socket waits at most. Phones that are sent away come back by themselves. */
const LONGEST_WAIT = 2000
/**
 * Connections that the system takes for this process while it is busy. Whoever finds no place there tries again after a
 * second, then after two and four.
 */
export const MOST_ARRIVING = 4096

/** Refuses attachments: a message can name one in many places, and each would be written out for the application. */
class TextDecoder extends Decoder {
  constructor() {
    super({ maxAttachments: 0 })
  }
}

/** What a message says, as JSON that somebody else has written. */
export class WrittenText {
  constructor(readonly text: string) {}
}

/** Passes written texts on as they are. */
class PassingEncoder extends Encoder {
  override encode(packet: Packet): unknown[] {
    const [event, content]: unknown[] = packet.type === PacketType.EVENT ? packet.data : []
    if (!(content instanceof WrittenText)) return super.encode(packet)
    return [`${packet.type}[${JSON.stringify(event)},${content.text}]`]
  }
}

const textParser = { protocol, Encoder: PassingEncoder, Decoder: TextDecoder }

/** `isOpen`: whether a new socket may come with this request. `addressOf`: from where a request comes. */
export function openSockets(
  http: HttpServer,
  isOpen: (request: IncomingMessage) => boolean,
  addressOf: (request: IncomingMessage) => string,
  mostOfNetwork = MOST_OF_NETWORK,
): Server {
  const [crowd, pace] = [new Crowd(mostOfNetwork), new Pace(PACE, LONGEST_WAIT)]
  /** Those that have asked for nothing yet, the oldest first, with their networks. */
  const silent = new Map<Outlet, string>()
  /** Whoever only opens sockets keeps nobody out: his oldest one goes. */
  const makeRoom = (address: string): boolean => {
    for (const [connection, network] of silent) {
      if (network !== networkOf(address)) continue
      silent.delete(connection)
      cutOff(connection)
      return true
    }
    return false
  }
  const io = new Server(http, {
    // Phones come back as soon as they are cut off. While the server stops they would only begin what it has to wait
    // for.
    allowRequest(request, decide) {
      // Nobody else listens to the connection yet, and takes its error if it is lost now.
      request.socket.on('error', () => undefined)
      const address = addressOf(request)
      pace.wait(address, 1).then(
        (mayCome) =>
          decide(null, mayCome && isOpen(request) && (crowd.hasRoom(address) || makeRoom(address))),
        () => decide(null, false),
      )
    },
    // Long polling would need several requests, and a balancer may send each of them to another host.
    transports: ['websocket'],
    maxHttpBufferSize: MOST_PHONE_BYTES,
    parser: textParser,
    serveClient: false,
  })
  const [intake, outflow] = [new Intake(), new Outflow()]
  io.engine.on('connection', (connection) => {
    const address = addressOf(connection.request)
    crowd.add(address)
    silent.set(connection, networkOf(address))
    connection.on('close', () => {
      crowd.remove(address)
      silent.delete(connection)
    })
    // The first message only opens the channel.
    connection.once('message', () => connection.once('message', () => silent.delete(connection)))
    intake.guard(connection)
    outflow.guard(connection)
  })
  // A message that can't be read ends the connection. A stranger can also send an event of this name, with anything in it.
  io.on('connection', (socket) =>
    socket.on('error', (error: unknown) =>
      logOfPhone(`A socket sent nonsense: ${error instanceof Error ? error.message : 'an error of its own'}`),
    ),
  )
  return io
}
