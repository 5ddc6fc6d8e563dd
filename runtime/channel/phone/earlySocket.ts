// The page opens a web socket to the cloud while its scripts are still loading. The first connection takes it over.

import { WebSocket as SocketTransport } from 'engine.io-client'
import { isRecord } from '../../../common/values'

/** With this the socket library joins the cloud's channel. The page has said it already. */
const JOIN = '40'

/** The page's global variable "earlySocket". `heard` holds the messages that have come so far. */
interface EarlySocket {
  readonly socket: WebSocket
  readonly heard: readonly MessageEvent[]
}

/** Returns a transport that uses the page's socket, or nothing if the page has none to this address. */
export function earlyTransport(address: string): typeof SocketTransport | undefined {
  const early: unknown = Reflect.get(globalThis, 'earlySocket')
  if (!isRecord(early)) return undefined
  Reflect.deleteProperty(globalThis, 'earlySocket')
  const { socket, heard } = early as unknown as EarlySocket
  const leadsThere = new URL(socket.url).origin.replace(/^ws/, 'http') === new URL(address).origin
  if (leadsThere && socket.readyState <= WebSocket.OPEN) return transportOver(socket, heard)
  socket.close()
  return undefined
}

function transportOver(socket: WebSocket, heard: readonly MessageEvent[]): typeof SocketTransport {
  return class extends SocketTransport {
    override createSocket(): WebSocket {
      const send = socket.send.bind(socket)
      socket.send = (data) => {
        if (data !== JOIN || heard.length === 0) send(data)
      }
      // The transport adds its listeners when it gets the socket. After that it hears what it has missed.
      queueMicrotask(() => {
        if (socket.readyState !== WebSocket.OPEN) return
        socket.onopen?.(new Event('open'))
        for (const message of heard) socket.onmessage?.(message)
      })
      return socket
    }
  }
}
