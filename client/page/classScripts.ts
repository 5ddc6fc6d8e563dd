// Loads the scripts of the application side into the page that also holds the renderer.

export interface ClassScriptSource {
  /** Addresses relative to the page's folder, in load order: "../server/phone.js". */
  classesToLoad: readonly string[]
  /** Part of every address, so that a new version of the app is never served from a cache. */
  appVersion: string
  /** Origin of the scripts, or nothing for the page's own. */
  resourceOrigin?: string
  /** Name of the app in a hive of apps, and the address that the hive's paths begin with. */
  resourceName?: string
  resourceHive?: string
}

/**
 * Imports the scripts strictly one after the other, because a class may derive from one of an earlier script. The
 * first that fails ends the start: the others would fail in stranger ways.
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
  // Spelled out against the page, because a script imports relative to itself.
  const { href } = new URL(inHive || path, (!inHive && resourceOrigin) || document.baseURI)
  return appVersion ? `${href}?${appVersion}` : href
}
