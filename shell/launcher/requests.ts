// The launcher's own requests. The phone sends them, since pages may only read from sites that allow it.

import { CapacitorHttp } from '@capacitor/core'
import type { HttpResponse } from '@capacitor/core'
import { formFrame } from '../../common/http/multipart'
import { parseJson } from '../../common/values'

const TIMES = { connectTimeout: 20_000, readTimeout: 20_000 }

/** Undefined when there is no answer, or none that can be read. */
export async function fetchJson(url: string): Promise<unknown> {
  const asked = new URL(url, location.href)
  // So that no cache answers.
  asked.search = String(Math.random())
  try {
    const answer = await CapacitorHttp.get({ url: asked.href, ...TIMES })
    return answer.status === 200 ? readJson(answer) : undefined
  } catch {
    return undefined
  }
}

/** Sends a form. An answer counts whatever its status. Fails when there is none. */
export async function postForm(url: string, fields: Readonly<Record<string, string>>): Promise<unknown> {
  const { contentType, head, tail } = formFrame(Object.entries(fields))
  const answer = await CapacitorHttp.post({
    url: new URL(url, location.href).href,
    headers: { 'content-type': contentType },
    data: head + tail,
    ...TIMES,
  })
  return readJson(answer)
}

/** The phone has read what its server calls JSON. Of a text, Android has only taken the quotes away. */
function readJson({ data, headers }: HttpResponse): unknown {
  if (typeof data !== 'string') return data
  const isRead = Object.entries(headers).some(
    ([name, value]) => name.toLowerCase() === 'content-type' && value.includes('json'),
  )
  return parseJson(data) ?? (isRead ? (parseJson(`"${data}"`) ?? data) : undefined)
}
