// The launcher's own requests. The phone sends them, since pages may only read from sites that allow it.

import { CapacitorHttp } from '@capacitor/core'
import { formFrame } from '../../common/http/multipart'
import { parseJson } from '../../common/values'

const TIMES = { connectTimeout: 20_000, readTimeout: 20_000 }

/** Undefined when there is no answer, or none that can be read. */
export async function fetchJson(url: string): Promise<unknown> {
  const asked = new URL(url, location.href)
  // So that no cache answers.
  asked.search = String(Math.random())
  try {
    const { status, data } = await CapacitorHttp.get({ url: asked.href, ...TIMES })
    return status === 200 ? readJson(data) : undefined
  } catch {
    return undefined
  }
}

/** Sends a form. An answer counts whatever its status. Fails when there is none. */
export async function postForm(url: string, fields: Readonly<Record<string, string>>): Promise<unknown> {
  const { contentType, head, tail } = formFrame(Object.entries(fields))
  const { data } = await CapacitorHttp.post({
    url: new URL(url, location.href).href,
    headers: { 'content-type': contentType },
    data: head + tail,
    ...TIMES,
  })
  return readJson(data)
}

/** The phone has read some answers already. */
function readJson(data: unknown): unknown {
  return typeof data === 'string' ? parseJson(data) : data
}
