// Ends a web socket whose other end is silent. When a line is cut, nothing else tells of it for minutes.

import type { Socket } from 'node:net'
import type { WebSocket } from 'ws'

const PAUSE = 1000
/** So many pauses without a byte, and the line counts as cut. A program that works on something long answers none meanwhile. */
const MOST_SILENT = 15

/**
 * `line`: the connection below the web socket. Any piece of a long message is a sign of life. The socket must be open: before
 * that, whoever listens to the line would take its first message away.
 */
export function endWhenSilent(socket: WebSocket, line: Socket): void {
  let silent = 0
  line.on('data', () => (silent = 0))
  // Pauses are counted, and not the time: after a process was busy, its bytes are still to be read.
  const timer = setInterval(() => {
    silent++
    if (silent > MOST_SILENT) socket.terminate()
    else socket.ping()
  }, PAUSE)
  socket.once('close', () => clearInterval(timer))
}
