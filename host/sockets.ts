// Rules for every socket, whoever is at its other end: only texts come in, and what a peer doesn't take can't fill this
// process's memory.

import type { Socket } from 'socket.io'
import { Decoder, Encoder, protocol } from 'socket.io-parser'
import { log } from './log'

/** So many characters may wait for a slow connection. Several of the largest answers fit. */
const MOST_WAITING = 32 * 1024 * 1024

/** Refuses attachments: a message can name one in many places, and each would be written out for the application. */
class TextDecoder extends Decoder {
  constructor() {
    super({ maxAttachments: 0 })
  }
}

export const textParser = { protocol, Encoder, Decoder: TextDecoder }

/** Cuts off a peer that asks and doesn't read. */
export function guardSocket(socket: Socket, limit = MOST_WAITING): void {
  const { conn } = socket
  // A message that can't be read ends the connection.
  socket.on('error', (error) => log('WARN', `A socket sent nonsense: ${error.message}`))
  let waiting = 0
  conn.on('packetCreate', ({ data }: { data?: string }) => {
    waiting += data?.length ?? 0
    // A normal close would wait until the peer has taken everything.
    if (waiting > limit) conn.close(true)
  })
  conn.on('drain', () => (waiting = 0))
}
