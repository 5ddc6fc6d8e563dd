// A stranger who sends masses, as a process of its own: they keep the server busy, and not the test.

import { connectStranger } from './stranger'

export interface Flood {
  /** A message of the phones' protocol as it travels. */
  text: string
  times: number
}

const socket = await connectStranger(process.argv[2]!)
process.on('message', ({ text, times }: Flood) => {
  for (let i = 0; i < times; i++) socket.io.engine.write(text)
})
process.on('disconnect', () => process.exit())
process.send!('ready')
