// The server's end of a socket, without a network.

import { EventEmitter } from 'node:events'
import type { Socket } from 'socket.io'

export class FakeSocket extends EventEmitter {
  connected = true
  readonly conn = new EventEmitter()

  disconnect(): void {
    if (!this.connected) return
    this.connected = false
    this.emit('disconnect')
  }

  asSocket(): Socket {
    return this as unknown as Socket
  }
}
