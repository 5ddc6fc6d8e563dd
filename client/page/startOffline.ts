// Starts renderer and application side in one page.

import { Client } from '../client'
import type { ClientOptions } from '../client'
import { Device } from '../objects/base/device'
import { loadClasses } from './classScripts'
import type { ClassScriptSource } from './classScripts'
import { InPageProxy } from './inPageProxy'
import type { ApplicationScript } from './inPageProxy'

export interface OfflineOptions extends Partial<ClientOptions>, Partial<ClassScriptSource> {
  classesToLoad: readonly string[]
  shellOrigins: readonly string[]
}

/** Without a version among the options, the page's whole query is the version. */
export async function startOffline(options: OfflineOptions): Promise<void> {
  const appVersion = options.appVersion ?? location.search.slice(1)
  const scripts = await loadClasses({ ...options, appVersion })
  if (!scripts) return
  const [runtime, ...others] = scripts as [ApplicationScript, ...unknown[]]
  const application = runtime.createApplication()
  for (const script of others) application.addScript(script)
  const client = createClient(options)
  new InPageProxy(client, application).runApplication()
}

export function createClient({
  shellOrigins,
  ...options
}: Partial<ClientOptions> & { shellOrigins: readonly string[] }): Client {
  const client = new Client({
    offline: true,
    createDevice: (owner) => new Device(owner, shellOrigins),
    ...options,
  })
  window.addEventListener('pagehide', ({ persisted }) => {
    // A page that the browser keeps comes back as it was, with its session.
    if (!persisted) client.mainFrame?.onTerminate()
  })
  return client
}
