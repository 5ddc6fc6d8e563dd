// Keeps the app's cookies in the page's local storage, each with the moment it expires.

import { asRecord, parseObject } from '../../../../../common/values'
import { patientFetch } from '../../../../../common/patientFetch'
import { APP_COOKIE as PREFIX, hasNoCookies, siteStorage } from '../../../../browser/storage'
import type { PluginRequest } from '../pluginRequest'

const SECONDS_PER_DAY = 86_400
const PARAMETERS = 'app_params'
/** The host keeps short cookies that shall last so many days: see `keptTexts`. */
const LASTING = { address: 'kept', days: 365, length: 100 }
/** What it has, as the page has sent it. */
const SENT = 'sentToHost'

export class Lscookies {
  private sending = Promise.resolve()

  setCookie(request: PluginRequest): void {
    const { name, value, exdays } = request.params
    const storage = siteStorage()
    if (!storage) throw new Error('This browser keeps nothing')
    const expiry = Number(exdays) * SECONDS_PER_DAY + Date.now() / 1000
    storage.setItem(PREFIX + String(name), JSON.stringify({ value, expiry }))
    request.setResult()
    // One after the other, so that the host doesn't end with what was before.
    this.sending = this.sending.then(() => sendLasting(storage))
  }

  /** Answers with the cookies. With a `mode`, the answer is a renderer's command of that name. */
  async getCookies(request: PluginRequest): Promise<void> {
    const { mode } = request.params
    if (typeof mode !== 'string') {
      request.setResult(readCookies())
      return
    }
    const [configuration] = await Promise.all([readConfiguration(), takeLasting()])
    const cookies = readCookies()
    const cnt = { ...cookies, ...(configuration && withParameters(configuration, cookies[PARAMETERS])) }
    request.setResult(undefined, { client: true, id: mode, cnt })
  }
}

/** Brings back what an emptied storage has lost. The page may have asked already: see client/page/appScripts.ts. */
async function takeLasting(): Promise<void> {
  const storage = siteStorage()
  if (!storage || !hasNoCookies(storage)) return
  const response = await patientFetch(LASTING.address)
  const kept = response.ok ? parseObject(await response.text()) : undefined
  for (const [name, entry] of Object.entries(asRecord(kept)))
    storage.setItem(PREFIX + name, JSON.stringify(entry))
}

/** When the network loses them, they are sent with the next change. */
async function sendLasting(storage: Storage): Promise<void> {
  const earliest = Date.now() / 1000 + LASTING.days * SECONDS_PER_DAY
  const lasting = entriesOf(storage).filter(
    ([, { value, expiry }]) => Number(expiry) > earliest && String(value).length <= LASTING.length,
  )
  const body = JSON.stringify(Object.fromEntries(lasting))
  if (body === storage.getItem(SENT)) return
  storage.setItem(SENT, body)
  const response = await fetch(LASTING.address, { method: 'PUT', body, keepalive: true }).catch(
    () => undefined,
  )
  if (!response?.ok) storage.removeItem(SENT)
}

/**
 * A native shell knows its own configuration. For a plain browser the server provides it. Without it the page still
 * works.
 */
async function readConfiguration(): Promise<Record<string, unknown> | undefined> {
  try {
    const response = await patientFetch('configuration.json')
    return response.ok ? ((await response.json()) as Record<string, unknown>) : undefined
  } catch (error) {
    console.warn(`The server's configuration could not be read: ${String(error)}`)
    return undefined
  }
}

function withParameters(
  { launcherID, ...told }: Record<string, unknown>,
  parameters: unknown,
): Record<string, unknown> {
  const known = parseObject(parameters)
  const merged = { ...asRecord(known), ...told }
  return { $info: { launcherID }, [PARAMETERS]: JSON.stringify(merged) }
}

/** The valid cookies. Entries that have expired or can't be read are removed. */
function readCookies(): Record<string, unknown> {
  const storage = siteStorage()
  if (!storage) return {}
  const now = Date.now() / 1000
  const entries = entriesOf(storage)
  for (const [name, { expiry }] of entries) if (!(Number(expiry) > now)) storage.removeItem(PREFIX + name)
  return Object.fromEntries(
    entries.filter(([, { expiry }]) => Number(expiry) > now).map(([name, { value }]) => [name, value]),
  )
}

function entriesOf(storage: Storage): [name: string, entry: Record<string, unknown>][] {
  return Object.keys(storage)
    .filter((key) => key.startsWith(PREFIX))
    .map((key) => {
      const entry = parseObject(storage.getItem(key))
      return [key.slice(PREFIX.length), asRecord(entry)]
    })
}
