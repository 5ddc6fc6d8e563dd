// Starts renderer and application side in one page.

import type { ClientOptions } from '../client'
import { loadClasses } from './classScripts'
import type { ClassScriptSource } from './classScripts'
import { createClient } from './createClient'
import { InPageProxy } from './inPageProxy'
import type { ApplicationScript } from './inPageProxy'

/** Without a version among the options, the page's query is the version. */
export async function startOffline(
  options: Partial<ClientOptions> & Partial<ClassScriptSource> = {},
): Promise<void> {
  const { classesToLoad = CLASSES_TO_LOAD, appVersion = location.search.slice(1) } = options
  const scripts = await loadClasses({ ...options, classesToLoad, appVersion })
  if (scripts) startWith(scripts, options)
}

/** `scripts` are the modules of the class scripts. The first one is the runtime. */
export function startWith(scripts: readonly unknown[], options: Partial<ClientOptions> = {}): void {
  const [runtime, ...others] = scripts as [ApplicationScript, ...unknown[]]
  const application = runtime.createApplication()
  for (const script of others) application.addScript(script)
  new InPageProxy(createClient({ ...options, offline: true }), application).runApplication()
}
