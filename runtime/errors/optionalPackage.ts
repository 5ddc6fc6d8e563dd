// Loads packages that only some apps need. Each is loaded with its first use.

/** `purpose`: what can't be done without the package, as the error says it. */
export async function optionalPackage<T>(load: () => Promise<T>, name: string, purpose: string): Promise<T> {
  try {
    return await load()
  } catch {
    throw new Error(`${purpose} needs the package ${name}, which isn't installed`)
  }
}
