// Sends chosen files to the application side, which hands them to the field's upload handler.

import { getRESTQueryString } from '../../addresses'
import type { Client } from '../../client'

/** Rejects with the server's words when it doesn't take the files. */
export async function uploadFiles(client: Client, elementId: string, files: Iterable<File>): Promise<void> {
  const body = new FormData()
  for (const file of files) body.append('file', file)
  const address = getRESTQueryString(client, { msgType: 'input-upload', objId: elementId })
  const response = await fetch(address, { method: 'POST', body })
  if (response.ok) return
  const isText = response.headers.get('content-type')?.startsWith('text/plain')
  throw new Error((isText && (await response.text())) || response.statusText || String(response.status))
}
