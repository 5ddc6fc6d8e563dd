// A stranger who sends masses of messages. He has his own process, so that only the server is kept busy.

import { connectStranger } from './stranger'

export interface Flood {
  /** A message in the form of the phones' protocol. */
  text: string
  /** How often each socket sends it. */
  times: number
}

const [origin, count] = process.argv.slice(2)
const sockets = await Promise.all(Array.from({ length: Number(count) }, () => connectStranger(origin!)))
process.on('message', ({ text, times }: Flood) => {
  for (const socket of sockets) for (let i = 0; i < times; i++) socket.io.engine.write(text)
})
process.on('disconnect', () => process.exit())
process.send!('ready')
