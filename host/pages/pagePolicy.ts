// Says what the pages may run: the app's scripts, and those of the services outside that it shows. What a stranger manages
// to write into a page doesn't run.

import { createHash } from 'node:crypto'
import { pageSettings } from '../../common/serviceSettings'
import type { HostSettings } from '../settings'

/** Gives the headers of a page. Its own inline scripts may run. */
export type PageHeaders = (html: string) => Record<string, string>

const INLINE_SCRIPT = /<script(?![^>]*(?:\ssrc=|type="application\/json"))[^>]*>([\s\S]*?)<\/script>/g
/** The scripts of maps load more from here. */
const MORE_OF_MAPS = 'https://maps.gstatic.com'

export function pagePolicy(
  {
    services,
    shellOrigins,
    scriptOrigins,
  }: Pick<HostSettings, 'services' | 'shellOrigins' | 'scriptOrigins'>,
  url: string,
): PageHeaders {
  const scripts = Object.entries(pageSettings(services, url)).filter(
    ([name, address]) =>
      name.endsWith('ScriptUrl') && address && (name !== 'facebookScriptUrl' || services.facebookSecret),
  )
  const origins = new Set([
    ...scripts.map(([, address]) => new URL(address, url).origin),
    ...wordsOf(scriptOrigins),
  ])
  if (!services.mapsScriptUrl.startsWith('/')) origins.add(MORE_OF_MAPS)
  return (html) => {
    const hashes = Array.from(html.matchAll(INLINE_SCRIPT), ([, script = '']) => scriptHash(script))
    return {
      'content-security-policy': [
        // Sessions can run a script in their page, and the maps do so, too.
        ['script-src', "'self'", "'unsafe-eval'", ...hashes, ...origins],
        ['worker-src', "'self'", 'blob:'],
        ['object-src', "'none'"],
        ['base-uri', "'self'"],
        // No other site may show the app in a frame of its own and pass for the native shell.
        ['frame-ancestors', "'self'", ...wordsOf(shellOrigins)],
      ]
        .map((words) => words.join(' '))
        .join('; '),
      // The keys of maps and cards are for this site, so their services must learn which one it is. They learn no more.
      'referrer-policy': 'strict-origin',
    }
  }
}

const wordsOf = (text: string): string[] => text.split(/\s+/).filter(Boolean)

/** By it a policy lets an inline script run. */
export function scriptHash(script: string): string {
  return `'sha256-${createHash('sha256').update(script).digest('base64')}'`
}
