// Keeps the app's cookies in the page's local storage, each with the moment it expires.

import { isRecord, parseObject } from '../../../../../common/values'
import { patientFetch } from '../../../../loading/patientFetch'
import { siteStorage } from '../../../../browser/storage'
import type { PluginRequest } from '../pluginRequest'

const PREFIX = 'lscookie-'
const SECONDS_PER_DAY = 86_400
const PARAMETERS = 'app_params'

export class Lscookies {
  setCookie(request: PluginRequest): void {
    const { name, value, exdays } = request.params
    const storage = siteStorage()
    if (!storage) throw new Error('This browser keeps nothing')
    const expiry = Number(exdays) * SECONDS_PER_DAY + Date.now() / 1000
    storage.setItem(PREFIX + String(name), JSON.stringify({ value, expiry }))
    request.setResult()
  }

  /** Answers with the cookies. With a `mode`, the answer is a renderer's command of that name. */
  async getCookies(request: PluginRequest): Promise<void> {
    const { mode } = request.params
    const cookies = readCookies()
    if (typeof mode !== 'string') {
      request.setResult(cookies)
      return
    }
    const cnt = { ...cookies, ...(await readConfiguration(cookies[PARAMETERS])) }
    request.setResult(undefined, { client: true, id: mode, cnt })
  }
}

/**
 * A native shell knows its own configuration. For a plain browser the server provides it. Without it the page still
 * works.
 */
async function readConfiguration(parameters: unknown): Promise<Record<string, unknown>> {
  try {
    const response = await patientFetch('configuration.json')
    if (!response.ok) return {}
    const { launcherID, ...told } = (await response.json()) as Record<string, unknown>
    const known = parseObject(parameters)
    const merged = { ...(isRecord(known) ? known : {}), ...told }
    return { $info: { launcherID }, [PARAMETERS]: JSON.stringify(merged) }
  } catch (error) {
    console.warn(`The server's configuration could not be read: ${String(error)}`)
    return {}
  }
}

/** The valid cookies. Entries that have expired or can't be read are removed. */
function readCookies(): Record<string, unknown> {
  const storage = siteStorage()
  if (!storage) return {}
  const names = Object.keys(storage).filter((key) => key.startsWith(PREFIX))
  const cookies: [string, unknown][] = []
  for (const key of names) {
    const entry = parseObject(storage.getItem(key))
    if (isRecord(entry) && Number(entry.expiry) > Date.now() / 1000)
      cookies.push([key.slice(PREFIX.length), entry.value])
    else storage.removeItem(key)
  }
  return Object.fromEntries(cookies)
}
