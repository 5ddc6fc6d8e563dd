// Loads the scripts of the application side into the page that also holds the renderer.

export interface ClassScriptSource {
  /** Addresses relative to the page's folder, in load order: "../server/phone.js". */
  classesToLoad: readonly string[]
  /** Part of every address. So a new version of the app never gets scripts from a cache. */
  appVersion: string
  /** Origin of the scripts, or nothing for the page's own. */
  resourceOrigin?: string
  /** The name of an app that shares its address with others, and the beginning of their common paths. */
  resourceName?: string
  resourceHive?: string
}

/**
 * Imports the scripts one after the other, because a class may derive from one in an earlier script. After a failure
 * the others aren't imported: their errors would only confuse.
 */
export async function loadClasses(source: ClassScriptSource): Promise<unknown[] | null> {
  const modules: unknown[] = []
  for (const path of source.classesToLoad) {
    const address = addressOf(path, source)
    try {
      modules.push(await import(address))
    } catch (error) {
      console.error(`Error while loading script ${address}`, error)
      return null
    }
  }
  return modules
}

export function addressOf(path: string, source: ClassScriptSource): string {
  const { appVersion, resourceName, resourceHive = '', resourceOrigin } = source
  const inHive = resourceName && `${resourceHive}apps/${resourceName}${path.slice('..'.length)}`
  // A script would import a relative path from its own place, so the whole address is needed.
  const { href } = new URL(inHive || path, (!inHive && resourceOrigin) || document.baseURI)
  return appVersion ? `${href}?${appVersion}` : href
}
