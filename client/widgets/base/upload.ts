// Sends chosen files to the application side.

import { getRESTQueryString } from '../../browser/addresses'
import type { Client } from '../../client'

/**
 * `query`: what the files are ("msgType"), and which element they are for ("objId"). Resolves with the receiver's
 * answer. Rejects with the receiver's words when it refuses the files.
 */
export async function uploadFiles(
  client: Client,
  query: Readonly<Record<string, string>>,
  files: Iterable<File>,
): Promise<string> {
  if (client.proxy?.sendFiles) return client.proxy.sendFiles(query, [...files])
  const body = new FormData()
  for (const file of files) body.append('file', file)
  const response = await fetch(getRESTQueryString(client, query), { method: 'POST', body })
  const isText = response.headers.get('content-type')?.startsWith('text/plain')
  const answer = isText ? await response.text() : ''
  if (!response.ok) throw new Error(answer || response.statusText || String(response.status))
  return answer
}
