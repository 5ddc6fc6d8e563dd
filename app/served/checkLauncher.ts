import { readTexts } from '../../host/databases'

const MOST_NAMED = 5

/** Fails if there are towns, and browsers would see none of them. The first town may still be missing at a first start. */
export async function checkLauncher(url: string, launcherId: string): Promise<void> {
  if (!launcherId) return
  const known = await readTexts(url, `select "IDLauncher" from "App" where "IDLauncher" <> '' order by 1`)
  if (known.length > 0 && !known.includes(launcherId))
    throw new Error(
      `The setting LAUNCHER_ID must be the IDLauncher of a town, like ${known.slice(0, MOST_NAMED).join(' or ')}: ${launcherId}`,
    )
}
