// Speaks as much of SQL Server's protocol as its published client needs: connecting, statements with bound values,
// transactions and errors. What runs the statements is the test's business.

import { createServer } from 'node:net'
import type { Server, Socket } from 'node:net'
import { plainText } from '../../../common/texts'

export interface Answer {
  readonly rows?: readonly Readonly<Record<string, unknown>>[]
  readonly count: number
}

/** Gets "begin", "commit" and "rollback", too. `connection` is the same object for all statements of a connection. */
export type Run = (
  sql: string,
  parameters: readonly unknown[],
  connection: object,
) => Promise<readonly Answer[]>

/** Kinds of messages from the client. */
const [BATCH, CALL, INTERRUPTION, TRANSACTION, LOGIN, GREETING] = [1, 3, 6, 14, 16, 18]
const STEPS: Readonly<Record<number, string>> = { 5: 'begin', 7: 'commit', 8: 'rollback' }
const HEADER = 8
const LARGEST_PACKET = 4096
/** Ends of an answer: to a batch, to a part of a call, to a call. */
const [DONE, DONE_IN_CALL, DONE_CALL] = [0xfd, 0xff, 0xfe]
const [FAILED, HAS_COUNT, MORE, INTERRUPTED] = [2, 16, 1, 32]
const TEXT = 0xe7
const BYTES = 0xa5
const NULL = 0xffff
const ANY_LENGTH = 0xffff
const COLLATION = Buffer.from([0x09, 0x04, 0xd0, 0x00, 0x34])

export function tdsServer(run: Run): Server {
  return createServer((socket) => {
    let turn = Promise.resolve()
    readMessages(socket, (kind, message) => {
      // The client waits no longer. The statement must never answer.
      if (kind === INTERRUPTION) {
        turn = Promise.resolve()
        for (const status of [FAILED, INTERRUPTED]) send(socket, end(DONE, status))
      } else turn = turn.then(() => handle(kind, message)).catch((error: Error) => void socket.destroy(error))
    })

    async function handle(kind: number, message: Buffer): Promise<void> {
      if (kind === GREETING)
        send(socket, Buffer.from([0, 0, 11, 0, 6, 1, 0, 17, 0, 1, 255, 15, 0, 0, 0, 0, 0, 2]))
      else if (kind === LOGIN) send(socket, Buffer.concat([accepted(), end(DONE)]))
      else if (kind === TRANSACTION) {
        const step = message.readUInt16LE(message.readUInt32LE(0))
        await run(STEPS[step]!, [], socket)
        send(socket, Buffer.concat([transactionChange(step), end(DONE)]))
      } else if (kind === BATCH) await answer(message.toString('utf16le', message.readUInt32LE(0)), [], DONE)
      else if (kind === CALL) {
        const [sql, , ...values] = readCall(message)
        await answer(String(sql), values, DONE_CALL)
      }
    }

    async function answer(sql: string, parameters: readonly unknown[], last: number): Promise<void> {
      try {
        const parts = (await run(sql, parameters, socket)).flatMap(({ rows, count }) => [
          ...(rows ? [table(rows)] : []),
          end(last === DONE ? DONE : DONE_IN_CALL, HAS_COUNT | MORE, count),
        ])
        send(socket, Buffer.concat([...parts, end(last)]))
      } catch (error) {
        send(socket, Buffer.concat([failure(String(error)), end(last, FAILED)]))
      }
    }
  })
}

function readMessages(socket: Socket, take: (kind: number, message: Buffer) => void): void {
  let received = Buffer.alloc(0)
  let message = Buffer.alloc(0)
  socket.on('error', () => undefined)
  socket.on('data', (data) => {
    received = Buffer.concat([received, data])
    while (received.length >= HEADER && received.length >= received.readUInt16BE(2)) {
      const length = received.readUInt16BE(2)
      const [kind, status] = received
      message = Buffer.concat([message, received.subarray(HEADER, length)])
      received = received.subarray(length)
      if (status! % 2 === 0) continue
      take(kind!, message)
      message = Buffer.alloc(0)
    }
  })
}

function send(socket: Socket, body: Buffer): void {
  const size = LARGEST_PACKET - HEADER
  for (let i = 0; i < body.length; i += size) {
    const part = body.subarray(i, i + size)
    const header = Buffer.from([4, i + size >= body.length ? 1 : 0, 0, 0, 0, 0, 1, 0])
    header.writeUInt16BE(part.length + HEADER, 2)
    socket.write(Buffer.concat([header, part]))
  }
}

/** The values of a call in their order. The first two are the statement and the types of the others. */
function readCall(message: Buffer): unknown[] {
  let at = message.readUInt32LE(0) + 6
  const values: unknown[] = []
  const number = (bytes: number): number => message.readUIntLE((at += bytes) - bytes, bytes)
  const text = (bytes: number): string => message.toString('utf16le', (at += bytes) - bytes, at)
  while (at < message.length) {
    text(number(1) * 2)
    number(1)
    values.push(readValue(number(1)))
  }
  return values

  function readValue(type: number): unknown {
    if (type === TEXT) {
      const isLong = number(2) === NULL
      at += COLLATION.length
      if (!isLong) {
        const length = number(2)
        return length === NULL ? null : text(length)
      }
      at += 8
      let whole = ''
      for (let length = number(4); length > 0; length = number(4)) whole += text(length)
      return whole
    }
    if (type === BYTES) {
      number(2)
      at += 8
      const pieces: Buffer[] = []
      for (let length = number(4); length > 0; length = number(4))
        pieces.push(message.subarray(at, (at += length)))
      return Buffer.concat(pieces)
    }
    number(1)
    const length = number(1)
    if (length === 0) return null
    at += length
    // Whole numbers, true and false, and numbers with a fraction.
    if (type === 0x26) return message.readIntLE(at - length, Math.min(length, 6))
    if (type === 0x68) return message[at - 1] === 1
    if (type === 0x6d) return message.readDoubleLE(at - length)
    throw new Error(`The test's server can't read values of type ${type}`)
  }
}

interface ColumnType {
  readonly fits: (value: unknown) => boolean
  readonly type: Buffer
  readonly write: (value: unknown) => Buffer
}

const DAY = 86_400_000
const DAYS_BEFORE_1970 = 719_162

/** The types that values go back in. Whatever has no other goes as a text. */
const COLUMN_TYPES: readonly ColumnType[] = [
  {
    // Days, and times of the day in milliseconds.
    fits: (value) => /^\d{4}-\d\d-\d\d$/.test(String(value)),
    type: Buffer.from([0x28]),
    write: (value) =>
      Buffer.concat([Buffer.from([3]), numbers(3, Date.parse(String(value)) / DAY + DAYS_BEFORE_1970)]),
  },
  {
    fits: (value) => /^\d\d:\d\d:\d\d\.\d{3}$/.test(String(value)),
    type: Buffer.from([0x29, 3]),
    write: (value) =>
      Buffer.concat([Buffer.from([4]), numbers(4, Date.parse(`1970-01-01T${String(value)}Z`))]),
  },
  {
    fits: (value) => typeof value === 'boolean',
    type: Buffer.from([0x68, 1]),
    write: (value) => Buffer.from([1, Number(value)]),
  },
  {
    fits: (value) => typeof value === 'bigint',
    type: Buffer.from([0x26, 8]),
    write: (value) => {
      const bytes = Buffer.from([8, 0, 0, 0, 0, 0, 0, 0, 0])
      bytes.writeBigInt64LE(value as bigint, 1)
      return bytes
    },
  },
  {
    fits: (value) => typeof value === 'number',
    type: Buffer.from([0x6d, 8]),
    write: (value) => {
      const bytes = Buffer.from([8, 0, 0, 0, 0, 0, 0, 0, 0])
      bytes.writeDoubleLE(value as number, 1)
      return bytes
    },
  },
  {
    // Milliseconds of the day, and days since the year 1.
    fits: (value) => value instanceof Date,
    type: Buffer.from([0x2a, 3]),
    write: (value) => {
      const time = (value as Date).getTime()
      const day = Math.floor(time / DAY)
      return Buffer.concat([
        Buffer.from([7]),
        numbers(4, time - day * DAY),
        numbers(3, day + DAYS_BEFORE_1970),
      ])
    },
  },
  {
    fits: (value) => value instanceof Uint8Array,
    type: Buffer.concat([Buffer.from([BYTES]), numbers(2, ANY_LENGTH)]),
    write: (value) => inPieces(value as Uint8Array),
  },
]
const TEXT_TYPE: ColumnType = {
  fits: () => true,
  type: Buffer.concat([Buffer.from([TEXT]), numbers(2, ANY_LENGTH), COLLATION]),
  write: (value) => inPieces(Buffer.from(plainText(value), 'utf16le')),
}

/** The whole length, one piece with its own, and the end. */
function inPieces(bytes: Uint8Array): Buffer {
  const piece = bytes.length > 0 ? [numbers(4, bytes.length), bytes] : []
  return Buffer.concat([numbers(4, bytes.length), numbers(4, 0), ...piece, numbers(4, 0)])
}

function table(rows: readonly Readonly<Record<string, unknown>>[]): Buffer {
  const columns = Object.keys(rows[0] ?? { none: null }).map((name) => {
    const values = rows.map((row) => row[name]).filter((value) => value !== null && value !== undefined)
    const kind = values.length > 0 && COLUMN_TYPES.find(({ fits }) => values.every(fits))
    return { name, kind: kind || TEXT_TYPE }
  })
  const cell = ({ type, write }: ColumnType, value: unknown): Buffer => {
    if (value !== null && value !== undefined) return write(value)
    return type[0] === TEXT || type[0] === BYTES ? Buffer.alloc(8, 0xff) : Buffer.from([0])
  }
  return Buffer.concat([
    Buffer.from([0x81]),
    numbers(2, columns.length),
    ...columns.map(({ name, kind }) => Buffer.concat([numbers(4, 0), numbers(2, 9), kind.type, named(name)])),
    ...rows.flatMap((row) => [
      Buffer.from([0xd1]),
      ...columns.map(({ name, kind }) => cell(kind, row[name])),
    ]),
  ])
}

function accepted(): Buffer {
  return sized(0xad, Buffer.concat([Buffer.from([1, 0x74, 0, 0, 4]), named('Test'), numbers(4, 15)]))
}

function failure(text: string): Buffer {
  const said = Buffer.concat([numbers(2, text.length), Buffer.from(text, 'utf16le')])
  return sized(
    0xaa,
    Buffer.concat([numbers(4, 50_000), Buffer.from([1, 16]), said, named(''), named(''), numbers(4, 1)]),
  )
}

/** The client names its transaction by the id that this gives. */
function transactionChange(step: number): Buffer {
  const [id, none] = [Buffer.from([8, 1, 0, 0, 0, 0, 0, 0, 0]), Buffer.from([0])]
  return sized(
    0xe3,
    Buffer.concat([Buffer.from([step === 5 ? 8 : step + 2]), ...(step === 5 ? [id, none] : [none, id])]),
  )
}

function end(kind: number, status = 0, count = 0): Buffer {
  return Buffer.concat([
    Buffer.from([kind]),
    numbers(2, status),
    numbers(2, 0),
    numbers(4, count),
    numbers(4, 0),
  ])
}

function sized(kind: number, body: Buffer): Buffer {
  return Buffer.concat([Buffer.from([kind]), numbers(2, body.length), body])
}

function named(text: string): Buffer {
  return Buffer.concat([Buffer.from([text.length]), Buffer.from(text, 'utf16le')])
}

function numbers(bytes: number, value: number): Buffer {
  const buffer = Buffer.alloc(bytes)
  buffer.writeUIntLE(value, 0, bytes)
  return buffer
}
