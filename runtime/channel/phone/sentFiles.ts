// Files among the arguments of a remote call. They are sent before it by HTTP, because a large message on the channel
// would hold up all later ones.

import { isRecord } from '../../../common/values'
import { File } from '../../fs/file'
import { internalType } from '../../fs/location'
import type { Session } from '../../session/session'
import { CALL_UPLOAD } from '../../web/uploads'
import type { Sync } from '../sync'
import { serializeObject } from '../taggedValues'
import type { TaggedValue } from '../taggedValues'

/** Milliseconds in which any network takes a small file. */
const PATIENCE = 30_000
/** Bytes in a millisecond. Whoever has a slower line can't use the app. */
const SLOWEST = 20

/** Sends the files in the argument, and gives the argument as the call carries it. */
export async function sendArgument(sync: Sync, argument: unknown): Promise<TaggedValue | unknown[] | null> {
  if (argument instanceof File) return { type: 'file', data: await sendFile(sync, argument) }
  if (!Array.isArray(argument) || !argument.some((item) => item instanceof File))
    return serializeObject(argument) ?? null
  return Promise.all(argument.map((item) => sendArgument(sync, item)))
}

/** Sends the file and gives its path on the cloud. */
async function sendFile(sync: Sync, file: File): Promise<string> {
  if (!(await sync.connect()) || sync.sessid === undefined) throw new Error('The file needs a connection')
  return sync.app.runsLocally() ? upload(sync, sync.sessid, file) : copyTo(sync.app, sync.sessid, file)
}

async function upload({ serverUrl }: Sync, sid: string, file: File): Promise<string> {
  const query = new URLSearchParams({ mode: 'rest', sid, msgType: CALL_UPLOAD })
  const { error, status, body } = await file.fs
    .url(`${new URL(serverUrl).origin}/?${query.toString()}`)
    .upload(file, {
      fileName: file.originalName ?? file.name(),
      // A network that has fallen silent would never end it.
      timeOut: PATIENCE + (await file.length()) / SLOWEST,
    })
  if (error) throw error
  if (status !== 200 || typeof body !== 'string') throw new Error(String(body || status))
  const [received] = JSON.parse(body) as unknown[]
  if (!isRecord(received) || typeof received.path !== 'string') throw new Error('The file has not arrived')
  return received.path
}

/** This session runs on the cloud, and the session that gets the file is in the same process. */
async function copyTo({ application }: Session, sid: string, file: File): Promise<string> {
  const { fs } = application.sessionMap.get(sid)!
  const extension = file.extension()
  const copy = fs.file(fs.driver.tempFileName() + (extension && `.${extension}`), internalType.temp)
  copy.originalName = file.originalName
  await file.put(copy)
  return copy.path
}
