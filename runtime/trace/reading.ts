// Reads the trace files, for the viewer.

import type { FS } from '../fs/fs'
import { lastSegment } from '../fs/location'
import { dayOf, isDay, readTraceAddress } from './days'
import { entriesOf } from './files/sessionIndex'
import type { TracedSession, TraceRequest } from './items'

/** Below the app's private files. */
const FOLDER = 'log'
/** Milliseconds after which a process that says nothing is lost, and with it its sessions. */
const SILENCE = 15_000
/** Bytes that are read at once. */
const PIECE = 16 * 1024 * 1024

export interface FoundSession extends TracedSession {
  /** The session's process has ended without a word. */
  readonly isLost: boolean
  /** The file with its records. */
  readonly file: string
}

/** The sessions that did something between these moments, the latest first. */
export async function findSessions(fs: FS, from: Date, to: Date): Promise<FoundSession[]> {
  const folder = fs.directory(FOLDER, 'private')
  // The first traced session makes it.
  if (!(await folder.exists())) return []
  const days = (await folder.list()).filter(({ path }) => isWithin(lastSegment(path), from, to))
  const found = await Promise.all(days.map(({ path }) => sessionsIn(fs, path)))
  return found
    .flat()
    .filter(({ start, updated }) => start <= to && updated >= from)
    .sort((a, b) => b.updated.getTime() - a.updated.getTime())
}

/** Nothing when the trace is gone. `address`: as `traceAddressOf` gives it. */
export async function findSession(fs: FS, address: string): Promise<FoundSession | undefined> {
  const { day, sessionID } = readTraceAddress(address)
  const folder = `${FOLDER}/${day}`
  if (!(await fs.directory(folder, 'private').exists())) return undefined
  return (await sessionsIn(fs, folder)).find((session) => session.sessionID === sessionID)
}

/** What the session has done. */
export async function readTrace(fs: FS, session: FoundSession): Promise<TraceRequest[]> {
  const { file: path, from = 0, to = 0, end, sessionID } = session
  const file = fs.file(path, 'private')
  const requests: TraceRequest[] = []
  try {
    await file.open()
    // The index may not know the last ones yet.
    const last = end ? to : await file.length()
    let rest = ''
    for (let start = from; start < last; start += PIECE) {
      const bytes = await file.read(Math.min(PIECE, last - start), start)
      const lines = (rest + new TextDecoder().decode(bytes ?? undefined)).split('\n')
      rest = lines.pop() ?? ''
      requests.push(...lines.filter((line) => line.includes(sessionID)).flatMap(requestIn))
    }
  } finally {
    await file.close()
  }
  return requests
}

function isWithin(day: string, from: Date, to: Date): boolean {
  return isDay(day) && day >= dayOf(from) && day <= dayOf(to)
}

async function sessionsIn(fs: FS, day: string): Promise<FoundSession[]> {
  const files = (await fs.directory(day, 'private').list()).filter(({ path }) =>
    lastSegment(path).startsWith('index'),
  )
  const sessions = files.map(async ({ path }) => {
    const index = fs.file(path, 'private')
    const heard = await index.dateTime()
    const isSilent = Date.now() - heard.getTime() > SILENCE
    const file = `${day}/${lastSegment(path).replace('index', 'dtt_')}`
    // A busy day has tens of thousands, and copies of them would take half of the time.
    return entriesOf(await index.readAll()).map((entry) =>
      Object.assign(entry, { isLost: isSilent && !entry.end, file }),
    )
  })
  return (await Promise.all(sessions)).flat()
}

/** A lost process may have left half a record. */
function requestIn(line: string): TraceRequest[] {
  try {
    const { req } = JSON.parse(line.replace(/,$/, '')) as { req: string }
    return [JSON.parse(req) as TraceRequest]
  } catch {
    return []
  }
}
