// The yardstick: a server that sends the same pages with nothing but `socket.io` and `pg`.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import pg from 'pg'
import { Server } from 'socket.io'

interface PageRequest {
  id: number
  after?: { Nome: string; Codice: string }
}

const pool = new pg.Pool({ connectionString: process.env.DATABASE_URL, max: Number(process.env.POOL) })
const http = createServer()
const io = new Server(http, { transports: ['websocket'], serveClient: false })

const ORDER = 'order by "Nome", "Codice" limit 20'

io.on('connection', (socket) => {
  socket.on('load', async ({ id, after }: PageRequest) => {
    // Continues after the last row instead of counting an offset. The pair is compared in the same
    // order as it is sorted, so shops with equal names are neither skipped nor repeated.
    const { rows } = after
      ? await pool.query(`select * from "Negozio" where ("Nome", "Codice") > ($1, $2) ${ORDER}`, [
          after.Nome,
          after.Codice,
        ])
      : await pool.query(`select * from "Negozio" ${ORDER}`)
    socket.emit('page', { id, rows })
  })
})

// With `PORT` 0 the system picks the port. `startServer` reads it from this line, so the wording
// must keep matching its pattern.
http.listen(Number(process.env.PORT), '127.0.0.1', () => {
  console.log(`ready at http://127.0.0.1:${(http.address() as AddressInfo).port}`)
})
process.on('SIGTERM', () => process.exit())
