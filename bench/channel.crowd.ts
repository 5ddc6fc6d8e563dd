// Many phones in one process. Each asks for the next page as soon as it has one.

import { io } from 'socket.io-client'
import type { Socket } from 'socket.io-client'
import type { CrowdOrder } from './channel.bench'

type Row = Record<string, unknown>

/**
 * Has to equal the limit in the bare server's query, because `loadUntil` refuses a page of any
 * other length.
 */
const PAGE = 20
/**
 * After 20 pages, which are 400 rows, a phone starts again at the first. The 2000 added shops thus
 * keep each page full.
 */
const LAST_PAGE = 20

/**
 * Idle phones stay in here after their order is done. Idle orders for 125 and then 500 phones
 * leave 625 sockets open, until the next timed order disconnects them with its own.
 */
let sockets: Socket[] = []

process.on('message', (order: CrowdOrder) => {
  run(order).then(
    (count) => process.send!(count),
    (error: unknown) => {
      // The bench races the answer against this process's exit, so exiting turns a failed load
      // into a failed measurement instead of endless waiting.
      console.error(error)
      process.exit(1)
    },
  )
})

async function run({ url, kind, phones, time }: CrowdOrder): Promise<number> {
  const join = kind === 'app' ? joinApp : joinBare
  // Everybody has joined before the clock starts, so connecting isn't part of the measured time.
  const loaders = await Promise.all(Array.from({ length: phones }, () => join(connect(url))))
  if (time === 0) return 0
  const end = Date.now() + time
  const counts = await Promise.all(loaders.map((load) => loadUntil(end, load)))
  for (const socket of sockets) socket.disconnect()
  sockets = []
  return counts.reduce((sum, count) => sum + count, 0)
}

function connect(url: string): Socket {
  // The server sends some away when many come at once. Like phones, they come back.
  const socket = io(url, { forceNew: true, transports: ['websocket'] })
  socket.on('disconnect', (reason) => {
    if (reason !== 'io client disconnect') process.exit(1)
  })
  sockets.push(socket)
  return socket
}

type Load = (page: number, last: Row | undefined) => Promise<Row[]>

async function loadUntil(end: number, load: Load): Promise<number> {
  let count = 0
  let last: Row | undefined
  for (let page = 0; Date.now() < end; page = (page + 1) % LAST_PAGE) {
    const rows = await load(page, page === 0 ? undefined : last)
    if (rows.length !== PAGE) throw new Error(`A page of ${rows.length} rows`)
    last = rows.at(-1)
    count++
  }
  return count
}

async function joinBare(socket: Socket): Promise<Load> {
  await new Promise<void>((resolve) => socket.on('connect', resolve))
  return (id, after) =>
    new Promise((resolve) => {
      // A phone has one request under way at a time, so the next page is the answer and its id
      // needs no check.
      socket.once('page', ({ rows }: { rows: Row[] }) => resolve(rows))
      socket.emit('load', { id, after })
    })
}

/** Speaks like a phone's channel, without the application side. */
async function joinApp(socket: Socket): Promise<Load> {
  const send = (id: string, params: unknown): void =>
    void socket.emit('sync', { sid: {}, cnt: { id, params } })
  // Holds the resolver of the one request under way. It is replaced before each command is sent,
  // so that an answer can't reach an older promise.
  let answered: (params: { result?: { data: Row[] }; error?: { message: string } }) => void
  const joined = new Promise<void>((resolve) => {
    socket.on('sync', ({ cnt: { id, params } }: { cnt: { id: string; params: never } }) => {
      if (id === 'connected') resolve()
      else if (id === 'msg') answered(params)
    })
  })
  socket.on('connect', () =>
    send('connect', { id: 'x', senderId: 'x', maxMessages: 100, connectOptions: {} }),
  )
  await joined
  return async (page, last) => {
    const answer = new Promise<Parameters<typeof answered>[0]>((resolve) => (answered = resolve))
    const cmd = {
      id: 'remoteLoad',
      opts: { page, loadType: 2, childLevel: 0, orderBy: [{ Nome: 'asc' }] },
      pageMode: 2,
      pageSize: PAGE,
      lastRow: last && JSON.stringify({ '@s.type': last['@s.type'], Nome: last.Nome, Codice: last.Codice }),
      doc: { '@s.type': 'ZOVIR.Negozio' },
    }
    send('msg', { type: 'cmd', class: 'cmdDO', uid: String(page), cmd })
    const { result, error } = await answer
    if (!result) throw new Error(error?.message)
    return result.data
  }
}
