// What holds for every socket, whoever is at its other end: only texts come in, and nobody makes this process keep more
// for him than he takes.

import type { Socket } from 'socket.io'
import { Decoder, Encoder, protocol } from 'socket.io-parser'
import { log } from './log'

/** Characters that may wait for a slow connection, several of the largest answers. */
const MOST_WAITING = 32 * 1024 * 1024

/** One attachment can stand in many places of a message, and would be written out in each for the application. */
class TextDecoder extends Decoder {
  constructor() {
    super({ maxAttachments: 0 })
  }
}

export const textParser = { protocol, Encoder, Decoder: TextDecoder }

/** Cuts a peer that asks and doesn't read. */
export function guardSocket(socket: Socket, limit = MOST_WAITING): void {
  const { conn } = socket
  // What can't be read ends the connection.
  socket.on('error', (error) => log('WARN', `A socket sent nonsense: ${error.message}`))
  let waiting = 0
  conn.on('packetCreate', ({ data }: { data?: string }) => {
    waiting += data?.length ?? 0
    // Closing would wait until the peer has taken all.
    if (waiting > limit) conn.close(true)
  })
  conn.on('drain', () => (waiting = 0))
}
