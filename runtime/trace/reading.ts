// Reads the trace files, for the viewer.

import type { FS } from '../fs/fs'
import { lastSegment } from '../fs/location'
import { dayOf, isDay, traceFileAt } from './days'
import { entriesOf } from './files/sessionIndex'
import type { TracedSession, TraceRequest } from './items'

/** Below the app's private files. */
export const TRACE_FOLDER = 'log'
/** Milliseconds after which a process that says nothing is lost, and with it its sessions. */
const SILENCE = 15_000

export interface FoundSession extends TracedSession {
  /** The session's process has ended without a word. */
  isLost: boolean
}

/** The sessions that did something between these moments, the latest first. */
export async function findSessions(fs: FS, from: Date, to: Date): Promise<FoundSession[]> {
  const folder = fs.directory(TRACE_FOLDER, 'private')
  // The first traced session makes it.
  if (!(await folder.exists())) return []
  const days = (await folder.list()).filter(({ path }) => isWithin(lastSegment(path), from, to))
  const found = await Promise.all(days.map(({ path }) => sessionsIn(fs, path)))
  return found
    .flat()
    .filter(({ start, updated }) => start <= to && updated >= from)
    .sort((a, b) => b.updated.getTime() - a.updated.getTime())
}

/** What the session has done on that day. Empty when its file is gone. */
export async function readTrace(fs: FS, address: string): Promise<TraceRequest[]> {
  const file = fs.file(`${TRACE_FOLDER}/${traceFileAt(address)}`, 'private')
  if (!(await file.exists())) return []
  const records = (await file.readAll()).split(/(?<=\}),(?=\{"appid":|$)/)
  return records.flatMap(requestIn)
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
    const isSilent = Date.now() - (await index.dateTime()).getTime() > SILENCE
    return entriesOf(await index.readAll()).map((entry) => ({ ...entry, isLost: isSilent && !entry.end }))
  })
  return (await Promise.all(sessions)).flat()
}

/** A lost process may have left half a record. */
function requestIn(record: string): TraceRequest[] {
  try {
    const { req } = JSON.parse(record) as { req: string }
    return [JSON.parse(req) as TraceRequest]
  } catch {
    return []
  }
}
