// Keeps what peers ask for and don't read from filling this process's memory. All connections share one limit. Whoever has
// most waiting is cut off first, so it isn't somebody with a slow line.

import type { EventEmitter } from 'node:events'
import { getHeapStatistics } from 'node:v8'
import { logOfPhone } from '../log'

/** Characters that may wait for one connection. Several of the largest answers fit. */
const MOST_OF_ONE = 32 * 1024 * 1024
/** That many may wait for all of them together. Each takes about four bytes, so this is a third of the memory. */
const MOST_OF_ALL = getHeapStatistics().heap_size_limit / 12

/** A connection of the socket server. */
export interface Outlet {
  on(event: 'packetCreate', listener: (packet: { data?: unknown }) => void): unknown
  /** "drain": what waited has been given to the network. The same event of the transport: the network has taken it. */
  on(event: 'drain' | 'close', listener: () => void): unknown
  readonly transport: Pick<EventEmitter, 'on'>
  readonly request: { readonly websocket?: { terminate(): void } }
  close(discard: boolean): unknown
}

interface Peer {
  readonly connection: Outlet
  waiting: number
  /** Given to the network, which hasn't taken it yet. */
  leaving: number
}

export class Outflow {
  private readonly peers = new Set<Peer>()
  private all = 0

  constructor(
    private readonly mostOfOne = MOST_OF_ONE,
    private readonly mostOfAll = MOST_OF_ALL,
  ) {}

  guard(connection: Outlet): void {
    const peer: Peer = { connection, waiting: 0, leaving: 0 }
    connection.on('packetCreate', ({ data }) => {
      const length = typeof data === 'string' ? data.length : 0
      peer.waiting += length
      this.all += length
      this.peers.add(peer)
      if (held(peer) > this.mostOfOne) this.cut(peer)
      while (this.all > this.mostOfAll) this.cut(this.largest())
    })
    connection.on('drain', () => {
      peer.leaving += peer.waiting
      peer.waiting = 0
    })
    connection.transport.on('drain', () => this.taken(peer))
    connection.on('close', () => this.forget(peer))
  }

  /** The network has taken all that was given to it. */
  private taken(peer: Peer): void {
    this.all -= peer.leaving
    peer.leaving = 0
    if (peer.waiting === 0) this.peers.delete(peer)
  }

  private largest(): Peer {
    return [...this.peers].reduce((most, peer) => (held(peer) > held(most) ? peer : most))
  }

  private cut(peer: Peer): void {
    logOfPhone('A socket was cut: its peer asks and does not read')
    this.forget(peer)
    cutOff(peer.connection)
  }

  private forget(peer: Peer): void {
    this.all -= held(peer)
    Object.assign(peer, { waiting: 0, leaving: 0 })
    this.peers.delete(peer)
  }
}

export function cutOff(connection: Outlet): void {
  connection.close(true)
  // Otherwise the network would keep for half a minute what the peer doesn't take.
  connection.request.websocket?.terminate()
}

function held({ waiting, leaving }: Peer): number {
  return waiting + leaving
}
