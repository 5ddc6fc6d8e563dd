// A Redis server, over which processes of the sample app talk.

import { once } from 'node:events'
import { connect } from 'node:net'
import { startServer } from './program'
import type { Program } from './program'

/** The sample app finds it by the setting REDIS_PORT. */
export async function startRedis(): Promise<Program> {
  const { port, program } = await startServer(
    'redis-server',
    (free) => ['--port', String(free), '--save', ''],
    answersPing,
  )
  process.env.REDIS_PORT = String(port)
  return program
}

async function answersPing(port: number): Promise<boolean> {
  const socket = connect(port, '127.0.0.1')
  socket.write('PING\r\n')
  const answer = await once(socket, 'data').catch(() => '')
  socket.destroy()
  return String(answer).startsWith('+PONG')
}
